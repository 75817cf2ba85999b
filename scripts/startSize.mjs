import { readFileSync } from 'node:fs'
import { gzipSync } from 'node:zlib'

/** The scripts that a package loads before its first page stands. */
export function startFiles(folder) {
  const [, entry = ''] =
    /<script type="module"[^>]* src="\/([^"]+)"/.exec(readFileSync(`${folder}/index.html`, 'utf8')) ?? []
  const files = new Set([entry])
  for (const file of files) {
    const script = readFileSync(`${folder}/${file}`, 'utf8')
    for (const [, name] of script.matchAll(/(?:\bfrom|\bimport)\s*"\.\/([^"]+\.js)"/g)) files.add(`assets/${name}`)
  }
  return files
}

/** Their bytes, compressed. */
export const startSize = (folder) =>
  [...startFiles(folder)].reduce((bytes, file) => bytes + gzipSync(readFileSync(`${folder}/${file}`)).length, 0)
