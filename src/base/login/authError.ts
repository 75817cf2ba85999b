/** The login is missing or has ended. The login prompt speaks for it, so no page shows a text of its own. */
export class AuthRequiredError extends Error {
  declare readonly handled: true
  declare readonly reason: 'server-expired' | 'missing'

  constructor(reason: 'server-expired' | 'missing') {
    super(reason === 'server-expired' ? '登录已失效，请重新登录' : '该功能需要登录')
    // fields of a class would bring a helper for old engines into the app's start
    Object.assign(this, { name: 'AuthRequiredError', handled: true, reason })
  }
}

export const isHandledAuthError = (error: unknown): boolean =>
  typeof error === 'object' && error !== null && (error as { handled?: unknown }).handled === true
