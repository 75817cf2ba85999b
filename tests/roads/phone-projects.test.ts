import { cpSync, existsSync, mkdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { parse } from 'plist'
import { loadEnv } from 'vite'
import { beforeAll, expect, test, vi } from 'vitest'
import { buildApp } from '../../scripts/build.mjs'
import { root } from '../../scripts/install.mjs'
import { guardedFunctions, otherApps, rights } from '../../scripts/phone/declarations'
import { makeProject } from '../../scripts/phone/project'
import { packageFaults, readRelease, unsetAddresses } from '../../scripts/phone/release'

/** A clone beside this one, with a package of its own for a made-up company. */
const folder = `${root}.cache/phones`

beforeAll(async () => {
  for (const [name, value] of Object.entries(loadEnv('sandbox', root, ['VITE_', 'PLATFORM_']))) {
    vi.stubEnv(name, value.replaceAll('sandbox.test', 'company.example').replace(/^wx0+1$/, 'wx1234567890abcdef'))
  }
  rmSync(folder, { recursive: true, force: true })
  mkdirSync(folder, { recursive: true })
  for (const name of ['package.json', 'capacitor.config.json']) cpSync(root + name, `${folder}/${name}`)
  symlinkSync(`${root}node_modules`, `${folder}/node_modules`)
  await buildApp({ isRelease: true, folder: `${folder}/dist` })
  return () => rmSync(folder, { recursive: true, force: true })
}, 300_000)

const read = (file: string) => readFileSync(`${folder}/${file}`, 'utf8')
const names = (text: string, tag: string) =>
  [...text.matchAll(new RegExp(`<${tag} android:name="([^"]+)"`, 'g'))].map(([, name]) => name)

test('the package is light and knows nothing of the sandbox; one that does is refused', () => {
  expect([unsetAddresses(), packageFaults(`${folder}/dist`)]).toEqual([[], []])
  expect(packageFaults(`${root}dist`).join()).toContain('names the sandbox')
})

test('the project for Android declares everything, and keeps the login on the phone', () => {
  makeProject('android', folder, readRelease())
  makeProject('android', folder, readRelease()) // over the older one
  const manifest = read('android/app/src/main/AndroidManifest.xml')
  expect(names(manifest, 'uses-permission')).toEqual(
    rights.flatMap(({ android = [] }) => android.map((name) => `android.permission.${name}`)),
  )
  expect(names(manifest, 'package')).toEqual(otherApps.map(({ androidPackage }) => androidPackage))
  expect(manifest).toMatch(/allowBackup="false"[^>]+data_extraction_rules[^>]+usesCleartextTraffic="false"/)
  expect(manifest).toMatch(/action.VIEW[^]+BROWSABLE[^]+scheme="kelvpay" android:host="router"/)
  expect(read('android/app/src/main/res/xml/data_extraction_rules.xml').match(/"sharedpref"/g)).toHaveLength(2)
  expect(read('android/app/src/main/res/values/strings.xml')).toContain('name="app_name">酥禾仓<')
  expect(read('android/app/build.gradle')).toMatch(/versionCode 10000\s+versionName "1.0.0"/)
  const code = 'android/app/src/main/java/com/suhecang/buyer'
  expect(read(`${code}/MainActivity.java`)).toMatch(/registerPlugin\(ExactTextPlugin\.class\);\s+super\.onCreate/)
  expect(existsSync(`${folder}/${code}/ExactTextPlugin.java`)).toBe(true)
  expect(read('android/app/src/main/assets/public/index.html')).toBe(read('dist/index.html'))
  expect(existsSync(`${folder}/android.older`)).toBe(false)
})

test('the project for iOS gives every reason in Chinese, and ships its privacy manifest', () => {
  makeProject('ios', folder, readRelease())
  const settings = `${folder}/ios/App/App.xcodeproj/project.pbxproj`
  writeFileSync(
    settings,
    readFileSync(settings, 'utf8').replace('SWIFT_VERSION', 'DEVELOPMENT_TEAM = A1B2C3D4E5; SWIFT_VERSION'),
  )
  makeProject('ios', folder, readRelease())
  expect(readFileSync(settings, 'utf8').match(/DEVELOPMENT_TEAM = A1B2C3D4E5;/g)).toHaveLength(2)
  const info = parse(read('ios/App/App/Info.plist')) as Record<string, unknown>
  const reasons = rights.flatMap(({ ios = [], reason }) => ios.map((key) => [key, reason]))
  expect(info).toMatchObject({
    ...Object.fromEntries(reasons),
    CFBundleDisplayName: '酥禾仓',
    LSApplicationQueriesSchemes: otherApps.flatMap(({ iosSchemes }) => iosSchemes),
    CFBundleURLTypes: [{ CFBundleURLSchemes: ['kelvpay'] }, { CFBundleURLSchemes: ['wx1234567890abcdef'] }],
  })
  expect(info).not.toHaveProperty('NSAppTransportSecurity') // plain http would need it
  expect(read('ios/App/App/App.entitlements')).toContain('<string>applinks:pay.company.example</string>')
  const privacy = parse(read('ios/App/App/PrivacyInfo.xcprivacy')) as { NSPrivacyAccessedAPITypes: object[] }
  expect(privacy.NSPrivacyAccessedAPITypes).toMatchObject(
    guardedFunctions.map(({ kind }) => ({ NSPrivacyAccessedAPIType: kind })),
  )

  type Part = { isa: string; files?: string[]; children?: string[]; fileRef?: string; path?: string }
  const { objects } = parse(read('ios/App/App.xcodeproj/project.pbxproj')) as { objects: Record<string, Part> }
  const copied = Object.values(objects)
    .find(({ isa }) => isa === 'PBXResourcesBuildPhase')
    ?.files?.map((copy) => objects[objects[copy]?.fileRef ?? '']?.path)
  expect(copied).toEqual(expect.arrayContaining(['public', 'PrivacyInfo.xcprivacy']))
})
