import { buildApp } from '../../scripts/build.mjs'

/** Roads drive the app as it ships. `ROADS_BUILT=1` keeps the package that is there. */
export async function setup() {
  if (process.env.ROADS_BUILT) return
  await buildApp()
  process.env.ROADS_BUILT = '1' // for the same roads in another engine
}
