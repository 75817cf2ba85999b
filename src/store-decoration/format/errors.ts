/** What can be wrong with a decoration document or a runtime context. */
export type DecorationValidationCode =
  | 'TYPE_OBJECT'
  | 'TYPE_STRING'
  | 'EMPTY_STRING'
  | 'TYPE_BOOLEAN'
  | 'TYPE_NUMBER'
  | 'TYPE_INTEGER'
  | 'RANGE_INTEGER'
  | 'ENUM'
  | 'TYPE_ARRAY'
  | 'HEX_COLOR'
  | 'MEDIA_PATH'
  | 'REQUIRED_KEY'
  | 'UNEXPECTED_KEY'
  | 'COMPONENT_VERSION'
  | 'EXTERNAL_URL'
  | 'INTERNAL_TARGET'
  | 'LINK_TYPE'
  | 'REGIONS_EMPTY'
  | 'DENSITY'
  | 'REGION_BOUNDS'
  | 'REGION_OVERLAP'
  | 'REGION_COVERAGE'
  | 'INSTANCE_ID_RESERVED'
  | 'STORE_HEADER_ID'
  | 'STORE_HEADER_TYPE'
  | 'SCHEMA_VERSION'
  | 'INSTANCE_ID_DUPLICATE'
  | 'WATERFALL_COUNT'
  | 'WATERFALL_POSITION'
  | 'ITEMS_EMPTY'
  | 'SPU_IDS_EMPTY'
  | 'CONTENT_TEXT_JSON'

/** Names the first value that breaks a rule by its path, such as config.components[2].property.items[0].link.url. */
export class DecorationValidationError extends Error {
  override readonly name = 'DecorationValidationError'

  constructor(
    readonly path: string,
    readonly code: DecorationValidationCode,
    message: string,
  ) {
    super(message)
  }
}

export function failValidation(path: string, code: DecorationValidationCode, message: string): never {
  throw new DecorationValidationError(path, code, message)
}

export const SCHEMA_VERSION = 3

/** The document was written for another generation of this package. */
export class UnsupportedSchemaVersionError extends Error {
  override readonly name = 'UnsupportedSchemaVersionError'
  readonly code = 'UNSUPPORTED_SCHEMA_VERSION'
  readonly supported = SCHEMA_VERSION

  constructor(readonly actual: number) {
    super(`unsupported schemaVersion: ${actual}; supported=${SCHEMA_VERSION}`)
  }
}
