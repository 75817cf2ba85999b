export function claimPage(): Promise<void>
export function startApp(o: { sandbox: string; entries: string[] }): Promise<void>
