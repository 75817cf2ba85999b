/*
 * Turns a command such as "npm run phone ios" into a native project. It checks the arguments,
 * installs packages, checks the settings, builds the web app, checks the result and hands over to
 * makeProject. A failed check ends the process through refuse, so no later step works on a bad
 * state. With --sandbox the checks of settings and package are left out.
 */
import { ensureInstalled, root } from './install.mjs'

/** Makes the project that Android Studio or Xcode builds the phone's app from. */
const [platform, option] = process.argv.slice(2)
const isSandbox = option === '--sandbox'

const nextSteps = {
  android: `Open android/ in Android Studio: "Run" tries the app on a phone, "Generate Signed Bundle / APK" makes the shops' one.`,
  ios: `Open ios/App/App.xcodeproj in Xcode and choose your team: "Run" tries the app on a phone, "Archive" makes the shop's one.`,
}
const sandboxSteps = {
  android: `Start the sandbox with "npm start", open android/ in Android Studio and "Run" it in an emulator. It reaches the sandbox after
  adb reverse tcp:4100 tcp:4100`,
  ios: `Start the sandbox with "npm start", open ios/App/App.xcodeproj in Xcode and "Run" it in a simulator.`,
}
// hasOwn keeps inherited names such as "toString" from passing as a platform; a missing one
// becomes '', which is no key either.
if (!Object.hasOwn(nextSteps, platform ?? '') || (option && !isSandbox)) {
  refuse('npm run phone android, or npm run phone ios; to try it with the sandbox, add -- --sandbox')
}

ensureInstalled()
/**
 * Imported here and not at the top: static imports are resolved before any line runs, and would
 * fail while vite is not yet installed. runnerImport also lets plain Node load the TypeScript
 * modules.
 */
const { runnerImport } = await import('vite')
const { makeProject } = (await runnerImport(`${root}scripts/phone/project.ts`)).module
const { packageFaults, readRelease, settingFaults } = (await runnerImport(`${root}scripts/phone/release.ts`)).module
const { SANDBOX_MODE } = (await runnerImport(`${root}scripts/phone/sandbox/pages.ts`)).module

const unfit = isSandbox ? [] : settingFaults()
if (unfit.length) {
  refuse(`.env.production.local has to give the company's own addresses:`, [
    ...unfit,
    `To try the app with the sandbox: npm run phone ${platform} -- --sandbox`,
  ])
}

console.log('Building the app ...')
const { buildApp, phoneApp } = await import('./build.mjs')
await buildApp({ isForPhone: true, isRelease: !isSandbox, mode: isSandbox ? SANDBOX_MODE : undefined })
const faults = isSandbox ? [] : packageFaults(phoneApp)
if (faults.length) refuse('This package must not go into a phone:', faults)

const done = makeProject(platform, root.slice(0, -1), readRelease(isSandbox))
console.log(
  done === 'made' ? `Made ${platform}/.` : `Only the app's pages have changed: ${platform}/ has the new ones.`,
)
console.log((isSandbox ? sandboxSteps : nextSteps)[platform])

function refuse(reason, list = []) {
  console.error([reason, ...list].join('\n  '))
  process.exit(1)
}
