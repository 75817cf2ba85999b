/**
 * What came with a call, read by name. Ids arrive as text or as number, so a family never looks at the raw
 * value: it says how it wants to read it.
 */
export class Fields {
  constructor(readonly values: Readonly<Record<string, unknown>>) {}

  /** present and not "" */
  has(name: string): boolean {
    const value = this.values[name]
    return value !== undefined && value !== null && value !== ''
  }
  text(name: string, fallback = ''): string {
    const value = this.values[name]
    return value === undefined || value === null ? fallback : String(value)
  }
  number(name: string, fallback = 0): number {
    const value = this.has(name) ? Number(this.values[name]) : NaN
    return Number.isFinite(value) ? value : fallback
  }
  /** true, 1 and their texts */
  flag(name: string): boolean {
    return ['true', '1'].includes(this.text(name))
  }
  /** a list of ids or texts; a single value counts as a list of one */
  texts(name: string): string[] {
    return this.list(name).map(String)
  }
  /** a list of records, such as `items: { skuId, quantity }[]` */
  records(name: string): Fields[] {
    return this.list(name).flatMap((value) => (isRecord(value) ? [new Fields(value)] : []))
  }

  private list(name: string): unknown[] {
    const value = this.values[name]
    if (value === undefined || value === null || value === '') return []
    return Array.isArray(value) ? value : [value]
  }
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}
