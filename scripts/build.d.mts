/**
 * Types the app's build for TypeScript callers; `folder` and `mode` default from the flags.
 */
export const testedApp: string
export const phoneApp: string
export function buildApp(options?: {
  isRelease?: boolean
  isForPhone?: boolean
  folder?: string
  mode?: string
}): Promise<void>
