import { DRAFT_CONTEXT, isBlank, PUBLISH_CONTEXT } from '../format/checks'
import { validateDecorationConfig, type DecorationConfig } from '../format/config'
import { DecorationValidationError, failValidation } from '../format/errors'

const CONTENT_TEXT_PATH = 'contentText'

function parseJson(text: unknown): unknown {
  if (typeof text !== 'string') {
    return failValidation(CONTENT_TEXT_PATH, 'TYPE_STRING', 'contentText must be a string')
  }
  if (isBlank(text)) {
    return failValidation(CONTENT_TEXT_PATH, 'EMPTY_STRING', 'contentText must be a non-empty JSON string')
  }
  try {
    return JSON.parse(text)
  } catch (failure) {
    const reason = failure instanceof Error ? failure.message : String(failure)
    return failValidation(CONTENT_TEXT_PATH, 'CONTENT_TEXT_JSON', `contentText is not valid JSON: ${reason}`)
  }
}

const validateDraftConfig = (document: unknown): DecorationConfig =>
  validateDecorationConfig(document, 'config', DRAFT_CONTEXT)

/**
 * A page that is still being built may have gone live by mistake. It is drawn with placeholders for what is missing; any
 * other fault rejects it.
 */
export function parseDecorationContent(text: unknown): DecorationConfig {
  const document = parseJson(text)
  try {
    return validateDecorationConfig(document, 'config', PUBLISH_CONTEXT)
  } catch (failure) {
    if (!(failure instanceof DecorationValidationError)) throw failure
    return validateDraftConfig(document)
  }
}
