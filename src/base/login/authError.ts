/** The login is missing or has ended. The login prompt speaks for it, so no page shows a text of its own. */
export class AuthRequiredError extends Error {
  override readonly name = 'AuthRequiredError'
  readonly handled = true

  constructor(readonly reason: 'server-expired' | 'missing') {
    super(reason === 'server-expired' ? '登录已失效，请重新登录' : '该功能需要登录')
  }
}

export const isHandledAuthError = (error: unknown): boolean =>
  typeof error === 'object' && error !== null && (error as { handled?: unknown }).handled === true
