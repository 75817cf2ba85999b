/*
 * Validates a whole decoration document and builds a new one from the parts. The schema version is
 * settled first, then the top-level keys, the content blocks one by one, the rules that span
 * several blocks, and last the store header. Each stage throws on a breach, so the next can rely
 * on what came before, and this order decides which of several errors is reported. The context
 * reaches the content blocks alone; the header is held to the same rules in drafts.
 */
import {
  expectArrayOf,
  expectComponentVersion,
  expectKeys,
  expectObject,
  optionalMedia,
  type ValidationContext,
} from './checks'
import { STORE_HEADER_INSTANCE_ID, validateContentComponent, type ContentComponent } from './components'
import { failValidation, SCHEMA_VERSION, UnsupportedSchemaVersionError } from './errors'

export interface StoreHeaderBlock {
  instanceId: typeof STORE_HEADER_INSTANCE_ID
  type: 'StoreHeader'
  componentVersion: 1
  /** "" without a picture */
  property: { backgroundImage: string }
}

/** A shop's page as its supplier has built it. */
export interface DecorationConfig {
  schemaVersion: typeof SCHEMA_VERSION
  storeHeader: StoreHeaderBlock
  /** in page order */
  components: ContentComponent[]
}

/**
 * A document comes from outside: what breaks a rule rejects it whole, with the first such value in the error. What
 * passes is a new document of known keys only.
 */
export function validateDecorationConfig(value: unknown, path: string, context: ValidationContext): DecorationConfig {
  const { schemaVersion } = expectObject(value, path)
  // Tested before the key list, so { schemaVersion: 4 } reports its version and not its missing
  // blocks. The comparison is strict: the number 4 gets the error of its own, while "3" or a
  // missing version is an ordinary validation failure.
  if (schemaVersion !== SCHEMA_VERSION) {
    if (typeof schemaVersion === 'number') throw new UnsupportedSchemaVersionError(schemaVersion)
    const at = `${path}.schemaVersion`
    failValidation(at, 'SCHEMA_VERSION', `${at} must be ${SCHEMA_VERSION}`)
  }
  const given = expectKeys(value, path, ['schemaVersion', 'storeHeader', 'components'])
  const at = `${path}.components`
  const components = expectArrayOf(given.components, at, (component, componentPath) =>
    validateContentComponent(component, componentPath, context),
  )
  // Needs blocks that have already passed, since it relies on their ids and types.
  checkPlaces(components, at)
  return { schemaVersion, storeHeader: validateStoreHeader(given.storeHeader, `${path}.storeHeader`), components }
}

function checkPlaces(components: ContentComponent[], path: string): void {
  const ids = new Set<string>()
  for (const { instanceId } of components) {
    if (ids.has(instanceId)) failValidation(path, 'INSTANCE_ID_DUPLICATE', `duplicate instanceId: ${instanceId}`)
    ids.add(instanceId)
  }
  // Collects the indexes of the waterfalls: Spacer, ProductWaterfall, Spacer gives [1], and 1 < 2
  // fails the position rule below. Index 0 is a valid place, hence the comparisons with undefined
  // instead of truthiness.
  const [first, second] = components.flatMap(({ type }, i) => (type === 'ProductWaterfall' ? [i] : []))
  // Comes before the position rule, so two waterfalls are reported as a wrong count although the
  // first of them is also not last.
  if (second !== undefined) {
    failValidation(path, 'WATERFALL_COUNT', `${path} allows at most one ProductWaterfall`)
  }
  if (first !== undefined && first < components.length - 1) {
    failValidation(path, 'WATERFALL_POSITION', `${path} ProductWaterfall must be the last component`)
  }
}

/**
 * The backgroundImage key must be there even without a picture; a blank " " comes back as "". A
 * header with both id and type wrong reports the id.
 */
export function validateStoreHeader(value: unknown, path: string): StoreHeaderBlock {
  const header = expectKeys(value, path, ['instanceId', 'type', 'componentVersion', 'property'])
  if (header.instanceId !== STORE_HEADER_INSTANCE_ID) {
    const at = `${path}.instanceId`
    failValidation(at, 'STORE_HEADER_ID', `${at} must be ${STORE_HEADER_INSTANCE_ID}`)
  }
  if (header.type !== 'StoreHeader') {
    failValidation(`${path}.type`, 'STORE_HEADER_TYPE', `${path}.type must be StoreHeader`)
  }
  expectComponentVersion(header.componentVersion, 1, path)
  const property = expectKeys(header.property, `${path}.property`, ['backgroundImage'])
  const backgroundImage = optionalMedia(property.backgroundImage, `${path}.property.backgroundImage`)
  return {
    instanceId: STORE_HEADER_INSTANCE_ID,
    type: 'StoreHeader',
    componentVersion: 1,
    property: { backgroundImage },
  }
}
