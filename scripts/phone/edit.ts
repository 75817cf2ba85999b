import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'

export function write(file: string, content: string): void {
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, content)
}

/** Changes a file of the template. A text that it no longer holds ends the run: no declaration is lost without a word. */
export function edit(file: string, changes: [text: string | RegExp, by: string][]): void {
  let content = readFileSync(file, 'utf8')
  for (const [text, by] of changes) {
    const changed = content.replaceAll(text, () => by)
    if (changed === content) throw new Error(`${file} has no ${String(text)}: Capacitor's template has changed.`)
    content = changed
  }
  writeFileSync(file, content)
}
