import { readFileSync } from 'node:fs'
import { gzipSync } from 'node:zlib'

/** Bytes of script that a package loads before its first page stands, compressed. */
export function startSize(folder) {
  const [, entry = ''] =
    /<script type="module"[^>]* src="\/([^"]+)"/.exec(readFileSync(`${folder}/index.html`, 'utf8')) ?? []
  const files = new Set([entry])
  let bytes = 0
  for (const file of files) {
    const script = readFileSync(`${folder}/${file}`)
    bytes += gzipSync(script).length
    for (const [, name] of String(script).matchAll(/(?:\bfrom|\bimport)\s*"\.\/([^"]+\.js)"/g))
      files.add(`assets/${name}`)
  }
  return bytes
}
