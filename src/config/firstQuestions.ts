/**
 * What the document of a website asks for a visitor before there is a script (`scripts/askAhead.ts`), and the app asks in
 * the same words.
 */
export const CLIENT_PLATFORM_HEADER = 'X-Client-Platform'

/** below the family of files' hosts */
export const HOSTS_QUESTION = 'getQiniuDomains'

/** below the family of products */
export const productQuestions = {
  detail: 'products/getDetail',
  recommended: 'products/findByRecommendations',
}
