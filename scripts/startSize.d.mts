/**
 * Types for measuring the scripts that a built page loads first.
 */
export function startFiles(folder: string): Set<string>
export function startSize(folder: string): number
