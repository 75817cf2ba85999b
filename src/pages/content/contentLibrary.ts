/*
 * Asks the server for content categories, pages of materials and single materials, and turns the
 * answers into the shapes the pages use. Record readers first give each field a known type;
 * normalizers then choose between alternative field names, resolve media addresses and fill gaps.
 * A detail goes through the same material fields as a list row and adds sections, media, products
 * and attachments. The download manifest is drawn from that detail, so both name the same files.
 */
import { readCountedPage, type PageAnswer, type PageResult } from '@/base/lists/paging'
import { resolveContentMediaUrl } from '@/base/media/cdn'
import { fileExtensionOf } from '@/base/media/fileNames'
import { list, number, oneOf, optional, record, required, text, trimmedText, type Read } from '@/base/records'
import { httpClient, quiet } from '@/base/request/request'
import { families } from '@/config/families'
import { resolveProductImages, type ProductSummary } from '@/shared/product/products'

const PUBLISHER = '麦禾坊内容团队'

export interface ContentCategory {
  id: string
  name: string
  icon: string
  parentId?: string
  children?: ContentCategory[]
}
/**
 * `normalizeCategory` is declared further down, but function declarations are hoisted. It reads
 * the children with this same reader, so a tree of any depth comes through.
 */
const readCategoryFields = record({
  id: text,
  categoryName: text,
  name: text,
  categoryImageUrl: text,
  icon: text,
  parentId: optional(text),
  children: optional(list(normalizeCategory)),
})
function normalizeCategory(sent: unknown): ContentCategory {
  // Two names for the same thing may be sent, and an empty text counts as missing: `categoryName`
  // wins over `name`, `categoryImageUrl` over `icon`.
  const { id, categoryName, name, categoryImageUrl, icon, parentId, children } = readCategoryFields(sent)
  return {
    id,
    name: categoryName || name,
    icon: resolveContentMediaUrl(categoryImageUrl || icon),
    parentId: parentId || undefined,
    children,
  }
}

export function isPublishedContent(status: unknown): boolean {
  // Takes the word or the number, also as text: 'published', 1 and '1' pass, while null, 0 and 2
  // do not.
  return status === 'published' || Number(status) === 1
}

/**
 * Shared by list rows and details, so that `toMaterial` can take either.
 */
const materialFields = {
  id: text,
  materialTitle: text,
  title: text,
  mainImageUrl: text,
  coverUrl: text,
  mainCategoryName: text,
  categoryId: text,
  categoryName: text,
  status: isPublishedContent,
  // Only an explicit false hides a material; a missing value counts as visible.
  publicVisible: (value: unknown) => value !== false,
  createdTime: text,
  createdAt: text,
}
const readMaterialFields = record(materialFields)

export interface ContentMaterial {
  id: string
  title: string
  coverUrl: string
  type: 'image'
  publisher: string
  categoryId: string
  categoryName: string
  status: 'published' | 'pending'
  publicVisible: boolean
  createdAt: string
}
/**
 * `status` is already a boolean here. A pending material is never publicly visible, whatever its
 * own flag says: status 0 with no flag gives 'pending' and false.
 */
function toMaterial(sent: Read<typeof readMaterialFields>): ContentMaterial {
  return {
    id: sent.id,
    title: sent.materialTitle || sent.title,
    coverUrl: resolveContentMediaUrl(sent.mainImageUrl || sent.coverUrl),
    type: 'image',
    publisher: sent.mainCategoryName || PUBLISHER,
    categoryId: sent.categoryId,
    categoryName: sent.categoryName,
    status: sent.status ? 'published' : 'pending',
    publicVisible: sent.status && sent.publicVisible,
    createdAt: sent.createdTime || sent.createdAt,
  }
}

/** Fit for the product cards. */
export interface ContentProduct extends ProductSummary {
  name: string
  image: string
  price?: number
}
const readOwnProductFields = record({ name: text, image: resolveContentMediaUrl, price: number })

export function normalizeContentProduct(sent: unknown): ContentProduct {
  // The same object is read twice, once as a shared product and once for its own `name`, `image`
  // and `price`; each reading fills the gaps of the other.
  const product = resolveProductImages(sent)
  const { name, image, price } = readOwnProductFields(sent)
  // The single image stands in only when the product has no main images.
  const mainImages = product.mainImages.length || !image ? product.mainImages : [image]
  // Prices are joined with `??`, so a price of 0 is kept; names and images use `||`, so empty
  // texts give way. A product sent with only `price` 5 gets 5 as `minPrice` too.
  return {
    ...product,
    spuName: product.spuName || name,
    name: name || product.spuName,
    mainImages,
    image: image || (mainImages[0] ?? ''),
    minPrice: product.minPrice ?? price,
    price: price ?? product.minPrice,
  }
}

const readSectionMedia = record({ type: (value): 1 | 2 => oneOf(2)(value) ?? 1, url: resolveContentMediaUrl })
const readSectionFields = record({
  id: text,
  /** 1 image, 2 video; an address alone is an image */
  contentImageUrls: list((entry) => readSectionMedia(typeof entry === 'string' ? { url: entry } : entry)),
  titleImage: resolveContentMediaUrl,
  // Whatever is not 2 or 3 is read as 1.
  productDisplayType: (value): 1 | 2 | 3 => oneOf(2, 3)(value) ?? 1,
  products: list(normalizeContentProduct),
})
export type ContentSection = Read<typeof readSectionFields>

export function normalizeContentBlock(sent: unknown, index: number): ContentSection {
  // The index is the fallback id, and media ids are built on it, so two sections without ids still
  // differ. Entries without an address are dropped here, before media are numbered.
  const section = readSectionFields(sent)
  return {
    ...section,
    id: section.id || String(index),
    contentImageUrls: section.contentImageUrls.filter(({ url }) => url),
  }
}

export interface ContentAttachment {
  id: string
  name: string
  url: string
  objectKey: string
  /** lower case, without the dot */
  extension: string
  /** "1.50M" */
  sizeText: string
}
const readAttachmentFields = record({
  id: text,
  md5: text,
  name: text,
  fileName: text,
  attachmentUrl: trimmedText,
  url: text,
  objectKey: text,
  extension: text,
  suffix: text,
  size: number,
  sizeText: text,
})
const MEBIBYTE = 1024 * 1024

/** `sent` may be an address alone. */
export function normalizeContentAttachment(sent: unknown, defaultName = '素材附件', defaultId = ''): ContentAttachment {
  const file = readAttachmentFields(typeof sent === 'string' ? { url: sent } : sent)
  // The first address that is not empty wins; the object key serves as an address only when both
  // others are missing.
  const url = resolveContentMediaUrl(file.attachmentUrl || file.url || file.objectKey)
  const givenName = file.name || file.fileName
  // A stated ending goes before one found in the name, and that before one found in the address.
  // '.PDF' becomes 'pdf'.
  const extension = (file.extension || file.suffix || fileExtensionOf(givenName) || fileExtensionOf(url))
    .replace(/^\./, '')
    .toLowerCase()
  // A missing size becomes -1 and lets the sent text through, while a true 0 still reads "0.00M".
  // 1572864 bytes give "1.50M".
  const { size = -1 } = file
  return {
    id: file.id || file.md5 || defaultId,
    name: givenName || defaultName + (extension && `.${extension}`),
    url,
    objectKey: file.objectKey,
    extension,
    sizeText: size >= 0 ? `${(size / MEBIBYTE).toFixed(2)}M` : file.sizeText,
  }
}

/**
 * Leaves rows unread inside a list reader. Sections and files need their index, and files the
 * material's title as well, which are at hand only in `normalizeDetail`.
 */
const asSent = (value: unknown) => value
const readDetailFields = record({
  ...materialFields,
  backgroundColor: text,
  backgroundUrl: resolveContentMediaUrl,
  description: text,
  contents: list(asSent),
  media: optional(
    list(
      record({
        id: text,
        kind: (value): 'image' | 'video' => (value === 'video' ? value : 'image'),
        url: resolveContentMediaUrl,
        poster: resolveContentMediaUrl,
        sort: number,
      }),
    ),
  ),
  products: optional(list(normalizeContentProduct)),
  /** one file or several */
  attachmentUrl: (value) => list(asSent)([value].flat()),
  attachments: list(asSent),
})
type ServerDetail = Read<typeof readDetailFields>
export type ContentMedia = NonNullable<ServerDetail['media']>[number]

export interface ContentDetail extends ContentMaterial {
  backgroundColor: string
  backgroundUrl: string
  description: string
  publisherAvatar: string
  media: ContentMedia[]
  contents: ContentSection[]
  products: ContentProduct[]
  attachments: ContentAttachment[]
  /** the same under the name the server uses */
  attachmentUrl: ContentAttachment[]
}

/** Images and videos of all sections, in order. */
function mediaOfSections(sections: ContentSection[]): ContentMedia[] {
  // The step of 1000 keeps sections in order as long as none has more than 1000 entries: the third
  // entry of the second section gets 1002.
  return sections.flatMap((section, i) =>
    section.contentImageUrls.map(({ type, url }, j) => ({
      id: `${section.id}-${j}`,
      kind: type === 2 ? 'video' : 'image',
      url,
      poster: '',
      sort: 1000 * i + j,
    })),
  )
}

function normalizeDetail(sent: unknown): ContentDetail {
  const detail = readDetailFields(sent)
  const material = toMaterial(detail)
  const contents = detail.contents.map(normalizeContentBlock)
  // `attachmentUrl` wins as soon as it has an entry; the two lists are not merged.
  const files = detail.attachmentUrl.length ? detail.attachmentUrl : detail.attachments
  const defaultName = `${material.title || '素材'}附件`
  // Files are numbered only when `attachmentUrl` holds several. Names and ids take their index
  // before files without an address are dropped, so a gap in the numbers is possible.
  const attachments = files
    .map((file, i) =>
      normalizeContentAttachment(
        file,
        detail.attachmentUrl.length > 1 ? `${defaultName}${i + 1}` : defaultName,
        `${detail.id}-attachment-${i}`,
      ),
    )
    .filter(({ url }) => url)
  // The publisher set here replaces the one from `toMaterial`. Media and products come from the
  // sections only when the server sent no list; an empty list that was sent stays empty.
  return {
    ...material,
    publisher: PUBLISHER,
    backgroundColor: detail.backgroundColor,
    backgroundUrl: detail.backgroundUrl,
    description: detail.description,
    publisherAvatar: '',
    media: detail.media ?? mediaOfSections(contents),
    contents,
    products: detail.products ?? contents.flatMap(({ products }) => products),
    attachments,
    attachmentUrl: attachments,
  }
}

export interface ContentDownloadItem extends Pick<
  ContentAttachment,
  'id' | 'name' | 'url' | 'objectKey' | 'extension'
> {
  kind: 'attachment'
}
export interface ContentDownloadManifest {
  contentId: string
  items: ContentDownloadItem[]
}

export interface ContentQuery {
  page: number
  size: number
  keyword?: string
  categoryId?: string
  mainCategoryId?: string
}
type MaterialPage = PageAnswer<unknown>

export const contentLibraryApi = {
  async getCategories(parentId?: string): Promise<ContentCategory[]> {
    const path = `${families.content}/material-category/listByParentId`
    // For the top level no parameter is sent at all, not an empty one.
    return list(normalizeCategory)(await httpClient.get(path, parentId ? { parentId } : undefined, quiet))
  },

  async getPublicPage({ page, size, ...filter }: ContentQuery): Promise<PageResult<ContentMaterial>> {
    // Empty filters become undefined, so that an empty search word is not sent as a title to
    // match. The same body later tells `readCountedPage` which page was asked for.
    const body = {
      pageNum: page,
      pageSize: size,
      count: true,
      materialTitle: filter.keyword || undefined,
      categoryId: filter.categoryId || undefined,
      mainCategoryId: filter.mainCategoryId || undefined,
    }
    const path = `${families.content}/materials/findByPage`
    const answer = await httpClient.query<MaterialPage & { data?: MaterialPage }>(path, body, quiet)
    // The list may lie at the top of the answer or one level down under `data`; the outer one is
    // preferred.
    return readCountedPage(answer?.list ? answer : answer?.data, body, (row) => toMaterial(readMaterialFields(row)))
  },

  async getDetail(id: string): Promise<ContentDetail> {
    const path = `${families.content}/materials/getById`
    const answer = await httpClient.get<{ data?: unknown } | null>(path, { id }, quiet)
    // The material may come wrapped in `data` or bare. An answer with neither makes `required`
    // throw, so callers see a failure and not a blank material.
    return required(normalizeDetail)(answer?.data ?? answer)
  },

  async getDownloadManifest(id: string): Promise<ContentDownloadManifest> {
    // Asks for the detail afresh on each call. Files without an address are already gone, so each
    // item has one to download from.
    const { id: contentId, attachments } = await contentLibraryApi.getDetail(id)
    return {
      contentId,
      items: attachments.map(({ id, name, url, objectKey, extension }) => ({
        id,
        kind: 'attachment',
        name,
        url,
        objectKey,
        extension,
      })),
    }
  },
}
