import { ensureInstalled, root } from './install.mjs'

/** Makes the project that Android Studio or Xcode builds the phone's app from. */
const [platform] = process.argv.slice(2)

const nextSteps = {
  android: `Open android/ in Android Studio: "Run" tries the app on a phone, "Generate Signed Bundle" makes the shops' one.`,
  ios: `Open ios/App/App.xcodeproj in Xcode and choose your team: "Run" tries the app on a phone, "Archive" makes the shop's one.`,
}
if (!Object.hasOwn(nextSteps, platform ?? '')) refuse('npm run phone android, or npm run phone ios')

ensureInstalled()
const { runnerImport } = await import('vite')
const { makeProject } = (await runnerImport(`${root}scripts/phone/project.ts`)).module
const { packageFaults, readRelease, unsetAddresses } = (await runnerImport(`${root}scripts/phone/release.ts`)).module

const unset = unsetAddresses()
if (unset.length) refuse(`These settings still name the sandbox; .env.production.local gives the company's own:`, unset)

console.log('Building the app ...')
const { buildApp } = await import('./build.mjs')
await buildApp({ isRelease: true })
const faults = packageFaults(`${root}dist`)
if (faults.length) refuse('This package must not go into a phone:', faults)

console.log(`Making ${platform}/ ...`)
makeProject(platform, root.slice(0, -1), readRelease())
console.log(nextSteps[platform])

function refuse(reason, list = []) {
  console.error([reason, ...list].join('\n  '))
  process.exit(1)
}
