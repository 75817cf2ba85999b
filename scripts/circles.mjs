import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import ts from 'typescript'

/**
 * Finds modules below src/ that import each other in a circle: which of them runs first is then chance. Names that
 * only a type needs count too, since they tie two subjects together just as well; import() does not.
 */
const src = fileURLToPath(new URL('../src', import.meta.url))

const files = readdirSync(src, { recursive: true, withFileTypes: true })
  .filter((entry) => entry.isFile() && /\.(ts|vue)$/.test(entry.name) && !entry.name.includes('.test.'))
  .map((entry) => join(entry.parentPath, entry.name))
const known = new Set(files)

function codeOf(file) {
  const text = readFileSync(file, 'utf8')
  if (!file.endsWith('.vue')) return text
  return [...text.matchAll(/<script[^>]*>([\s\S]*?)<\/script>/g)].map(([, code]) => code).join('\n')
}

function importsOf(file) {
  const { statements } = ts.createSourceFile('x.ts', codeOf(file), ts.ScriptTarget.Latest)
  return statements.flatMap(({ moduleSpecifier }) => {
    const name = moduleSpecifier?.text
    if (!name || !/^(@\/|\.)/.test(name)) return []
    const base = name.startsWith('@/') ? join(src, name.slice(2)) : resolve(dirname(file), name)
    return [base, `${base}.ts`, join(base, 'index.ts')].find((path) => known.has(path)) ?? []
  })
}

const imports = new Map(files.map((file) => [file, importsOf(file)]))
const done = new Set()
const circles = []

function follow(file, path) {
  const start = path.indexOf(file)
  if (start >= 0) circles.push([...path.slice(start), file])
  if (start >= 0 || done.has(file)) return
  for (const next of imports.get(file)) follow(next, [...path, file])
  done.add(file)
}
for (const file of files) follow(file, [])

for (const circle of circles) console.log(circle.map((file) => relative(src, file)).join(' → '))
console.log(`${files.length} modules, ${circles.length || 'no'} import circles`)
process.exit(circles.length ? 1 : 0)
