export function buildApp(options?: { isRelease?: boolean; folder?: string }): Promise<void>
