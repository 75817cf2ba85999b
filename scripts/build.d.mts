export const testedApp: string
export function buildApp(options?: { isRelease?: boolean; folder?: string; mode?: string }): Promise<void>
