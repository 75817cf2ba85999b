/*
 * Checks the content blocks of a decoration page one at a time and rebuilds each as a typed
 * object. A block's type picks an entry in a table, which supplies the accepted component version
 * and the reader for the property object. The readers get the caller's ValidationContext, whose
 * mode decides whether unfinished content, such as a carousel without pictures, is let through. A
 * broken rule ends the work with a thrown error that carries the path of the value. Rules between
 * blocks, such as distinct ids, are left to the caller in config.ts.
 */
import {
  expectArrayOf,
  expectComponentVersion,
  expectEnum,
  expectHexColor,
  expectIntegerInRange,
  expectKeys,
  expectNonEmptyString,
  expectString,
  isBlank,
  optionalField,
  requiredMedia,
  withDefinedOptionals,
  type ValidationContext,
} from './checks'
import { failValidation } from './errors'
import { validateDecorationLink, type DecorationLink } from './link'
import { validateMagicCubeProperty, type MagicCubeProperty } from './magicCube'

/**
 * The order of the names shows in the error text: "must be one of: plain, coupon, announcement".
 */
export const TEXT_TITLE_STYLES = ['plain', 'coupon', 'announcement'] as const
export type TextTitleStyle = (typeof TEXT_TITLE_STYLES)[number]
export const DISPLAY_MODES = ['ratio16x9', 'ratio3x4', 'natural'] as const
export type MediaDisplayMode = (typeof DISPLAY_MODES)[number]
export const PRODUCT_LAYOUTS = ['threeColumn', 'singleColumn'] as const
export type ProductLayout = (typeof PRODUCT_LAYOUTS)[number]

export interface TextTitleProperty {
  style: TextTitleStyle
  text: string
  link: DecorationLink
}
export interface CarouselItem {
  image: string
  link: DecorationLink
}
export interface CarouselPosterProperty {
  items: CarouselItem[]
}
export interface SinglePosterProperty extends CarouselItem {
  displayMode: MediaDisplayMode
}
export interface ProductWaterfallProperty {
  title?: string
  subtitle?: string
}
export interface ProductListProperty extends ProductWaterfallProperty {
  /** in the shop's order; one may stand there twice */
  spuIds: string[]
  layout: ProductLayout
}
export interface VideoProperty {
  source: string
  displayMode: MediaDisplayMode
}
export interface SpacerProperty {
  /** 1 to 200 */
  height: number
  backgroundColor?: string
}

/** The kinds of blocks that a page consists of. */
export interface ComponentProperties {
  TextTitle: TextTitleProperty
  CarouselPoster: CarouselPosterProperty
  SinglePoster: SinglePosterProperty
  ProductList: ProductListProperty
  ProductWaterfall: ProductWaterfallProperty
  Video: VideoProperty
  MagicCube: MagicCubeProperty
  Spacer: SpacerProperty
}
export type DecorationComponentType = keyof ComponentProperties

/**
 * Indexing the mapped type by its own keys turns it into a union with one member per block type,
 * so a check of type narrows property to the matching shape.
 */
export type ContentComponent = {
  [T in DecorationComponentType]: {
    instanceId: string
    type: T
    componentVersion: number
    property: ComponentProperties[T]
  }
}[DecorationComponentType]

type ReadProperty<T> = (value: unknown, path: string, context: ValidationContext) => T

/**
 * Typed per key: a block added to ComponentProperties without an entry here does not compile, and
 * neither does a reader that returns another block's property.
 */
const componentValidators: {
  [T in DecorationComponentType]: { version: number; read: ReadProperty<ComponentProperties[T]> }
} = {
  TextTitle: {
    version: 1,
    read(value, path, { mode }) {
      const title = expectKeys(value, path, ['style', 'text', 'link'])
      // A blank text such as " " fails on publishing but passes in a draft. The text is not
      // trimmed, so spaces around it survive.
      const text = (mode === 'publish' ? expectNonEmptyString : expectString)(title.text, `${path}.text`)
      const style = expectEnum(title.style, `${path}.style`, TEXT_TITLE_STYLES)
      return { style, text, link: validateDecorationLink(title.link, `${path}.link`) }
    },
  },
  CarouselPoster: {
    version: 1,
    read(value, path, context) {
      const at = `${path}.items`
      const items = expectArrayOf(expectKeys(value, path, ['items']).items, at, (element, itemPath) => {
        const item = expectKeys(element, itemPath, ['image', 'link'])
        const image = requiredMedia(item.image, `${itemPath}.image`, context)
        return { image, link: validateDecorationLink(item.link, `${itemPath}.link`) }
      })
      // A draft may have no pictures yet; publishing needs at least one. The error names the list,
      // not the block.
      if (context.mode === 'publish' && items.length === 0) {
        failValidation(at, 'ITEMS_EMPTY', `${at} must not be empty`)
      }
      return { items }
    },
  },
  SinglePoster: {
    version: 1,
    read(value, path, context) {
      const poster = expectKeys(value, path, ['image', 'link', 'displayMode'])
      const image = requiredMedia(poster.image, `${path}.image`, context)
      const link = validateDecorationLink(poster.link, `${path}.link`)
      return { image, link, displayMode: expectEnum(poster.displayMode, `${path}.displayMode`, DISPLAY_MODES) }
    },
  },
  ProductList: {
    version: 1,
    read(value, path, { mode }) {
      const list = expectKeys(value, path, ['spuIds', 'layout'], ['title', 'subtitle'])
      const at = `${path}.spuIds`
      // The ids themselves are checked in both modes: ['1', ''] fails at spuIds[1] even in a
      // draft, while an empty list fails on publishing alone.
      const spuIds = expectArrayOf(list.spuIds, at, expectNonEmptyString)
      if (mode === 'publish' && spuIds.length === 0) {
        failValidation(at, 'SPU_IDS_EMPTY', `${at} must contain at least one spuId`)
      }
      // Reads just the two heading keys, so the whole list object can be handed over. Spreading
      // the result adds no key for a blank heading.
      const heading = buildWaterfallProperty(list, path)
      return { spuIds, layout: expectEnum(list.layout, `${path}.layout`, PRODUCT_LAYOUTS), ...heading }
    },
  },
  ProductWaterfall: {
    version: 1,
    // The arrow function delays the use of buildWaterfallProperty, a const declared further down,
    // until a block is read. Naming it directly in the table would fail while the module loads.
    read: (value, path) => buildWaterfallProperty(expectKeys(value, path, [], ['title', 'subtitle']), path),
  },
  Video: {
    version: 3,
    read(value, path, context) {
      const video = expectKeys(value, path, ['source', 'displayMode'])
      const source = requiredMedia(video.source, `${path}.source`, context)
      return { source, displayMode: expectEnum(video.displayMode, `${path}.displayMode`, DISPLAY_MODES) }
    },
  },
  MagicCube: { version: 3, read: validateMagicCubeProperty },
  Spacer: {
    version: 1,
    read(value, path) {
      const spacer = expectKeys(value, path, ['height'], ['backgroundColor'])
      // Both ends are allowed, in drafts too: 1 and 200 pass, 0 and 12.5 fail with RANGE_INTEGER.
      const height = expectIntegerInRange(spacer.height, `${path}.height`, 1, 200)
      return withDefinedOptionals(
        { height },
        { backgroundColor: optionalField(spacer, 'backgroundColor', path, expectHexColor) },
      )
    },
  },
}

/**
 * Taken from the table, so the accepted type names and the readers cannot drift apart. It has to
 * stand below the table, which is read as the module loads.
 */
export const COMPONENT_TYPES = Object.keys(componentValidators) as DecorationComponentType[]

const buildWaterfallProperty = (given: Record<string, unknown>, path: string): ProductWaterfallProperty =>
  withDefinedOptionals(
    {},
    {
      title: optionalField(given, 'title', path, optionalTrimmedText),
      subtitle: optionalField(given, 'subtitle', path, optionalTrimmedText),
    },
  )

/**
 * A heading of spaces counts as no heading and becomes undefined, which the caller then leaves
 * out; " 热卖 " becomes "热卖". A value that is not a string still fails.
 */
function optionalTrimmedText(value: unknown, path: string): string | undefined {
  const text = expectString(value, path)
  return isBlank(text) ? undefined : text.trim()
}

/**
 * The type has to be known before the version and the property, since both are judged by its table
 * entry. The version comes before the property because a reader understands one layout only.
 */
export function validateContentComponent(value: unknown, path: string, context: ValidationContext): ContentComponent {
  const component = expectKeys(value, path, ['instanceId', 'type', 'componentVersion', 'property'])
  const at = `${path}.instanceId`
  const instanceId = expectNonEmptyString(component.instanceId, at)
  // The store header carries this id, and the duplicate check in config.ts sees content blocks
  // alone. Without this test a block could share its id with the header.
  if (instanceId === STORE_HEADER_INSTANCE_ID) {
    failValidation(at, 'INSTANCE_ID_RESERVED', `${at} is reserved for storeHeader`)
  }
  const type = expectEnum(component.type, `${path}.type`, COMPONENT_TYPES)
  const { version, read } = componentValidators[type]
  expectComponentVersion(component.componentVersion, version, path)
  const property = read(component.property, `${path}.property`, context)
  // The compiler cannot follow that type and property came from the same table entry, hence the
  // cast; the typing of the table is what backs it.
  return { instanceId, type, componentVersion: version, property } as ContentComponent
}

export const STORE_HEADER_INSTANCE_ID = 'store-header'
