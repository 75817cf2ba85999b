import { steadyNow } from './clock'

interface Asked {
  /** undefined: it never came */
  answer: Promise<Response | undefined>
  at: number
}

/** ms after which the answer may be another one */
const FRESH = 10_000

/**
 * The document has asked before there was a script, and never with a login (`scripts/askAhead.ts`). An answer is for the
 * same question only, to the letter, and for one asker.
 */
export async function takeAskedAhead(
  url: string,
  { method, headers, body }: { method: string; headers: Headers; body?: string },
): Promise<Response | undefined> {
  const { askedAhead } = globalThis as { askedAhead?: Map<string, Asked> }
  const question = JSON.stringify([method, url, [...headers], body])
  const asked = askedAhead?.get(question)
  askedAhead?.delete(question)
  return asked && steadyNow() - asked.at < FRESH ? asked.answer : undefined
}
