/*
 * Gathers the families, each with its seed data, event handlers and controls, and puts them in an
 * order in which seeds find what they depend on. Loading the module registers the handlers and
 * builds the table of controls; `seedAll` fills the records, and `control` runs one control by
 * name.
 */
import { clock } from './clock'
import { Fields } from './fields'
import { db, listen, restartIds, type Family } from './kit'
import { copyRecords } from './lag'
import { platformControls } from './platformControls'

/**
 * Eager, so the families are there at once and a new file in the folder joins without being listed
 * here.
 */
const files = import.meta.glob<Family>(['./families/*.ts', '!./families/*.test.ts'], { eager: true, import: 'default' })

export const families: readonly Family[] = inSeedOrder([platformControls, ...Object.values(files)])
for (const family of families) listen(family.on ?? {})

/**
 * Goes depth first: a family is added after those in its `after`. `asking` holds the chain that
 * led here, so a circle is an error instead of endless recursion. Names in `after` that match no
 * family are passed over.
 */
function inSeedOrder(all: Family[]): Family[] {
  const ordered = new Set<Family>()
  const add = (family: Family, asking: string[]) => {
    if (asking.includes(family.name)) throw new Error(`sandbox: seeds wait for each other: ${asking.join(' → ')}`)
    for (const earlier of family.after ?? []) {
      const found = all.find(({ name }) => name === earlier)
      if (found && !ordered.has(found)) add(found, [...asking, family.name])
    }
    ordered.add(family)
  }
  all.forEach((family) => add(family, []))
  return [...ordered]
}

/** Everything as at the start: the seed data, no logins, the machine's time. */
export function seedAll(): void {
  // Clock and ids go back before the seeds run, since seeds draw on them.
  clock.reset()
  restartIds()
  db.names = {}
  for (const family of families) family.seed?.(db)
}

/** Controls by name, with the fields that they take: "product.set { skuId, price? }". */
export const controls = new Map(
  families.flatMap((family) =>
    Object.entries(family.controls ?? {}).map(([signature, run]) => {
      // "product.set { skuId, price? }" gives the name `product.set` and the fields `skuId` and
      // `price?`. Without braces the list is empty.
      const [, name = '', fields = ''] = /^(\S+)\s*(?:\{(.*)\})?$/.exec(signature) ?? []
      const names = fields.split(',').map((field) => field.trim())
      return [name, { family: family.name, fields: names.filter(Boolean), run }] as const
    }),
  ),
)

export function control(name: string, args: object = {}): unknown {
  const found = controls.get(name)
  if (!found) throw new Error(`sandbox: no control "${name}"; there are ${[...controls.keys()].join(', ')}`)
  copyRecords()
  // `null` stands for no result, because `undefined` has no form in JSON.
  return found.run(new Fields({ ...args }), db) ?? null
}
