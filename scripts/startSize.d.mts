export function startSize(folder: string): number
