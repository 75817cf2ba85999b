/*
 * Builds the app for a made-up company and for the sandbox, makes Android and iOS projects from
 * the two packages, and reads the generated files back as text or parsed lists. The builds happen
 * once in `beforeAll`, and the tests share the two folders on disk, so a file that one test writes
 * is there for the next. Several tests make a project twice, to see what is carried over from the
 * old one and what is replaced. The last test runs the sandbox package itself on a simulated
 * phone.
 */
import { cpSync, existsSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync, symlinkSync } from 'node:fs'
import { parse } from 'plist'
import type { Locator } from 'playwright'
import { loadEnv } from 'vite'
import { beforeAll, expect, test, vi } from 'vitest'
import { buildApp, phoneApp, testedApp } from '../../scripts/build.mjs'
import { root } from '../../scripts/install.mjs'
import { guardedFunctions, otherApps, rights } from '../../scripts/phone/declarations'
import { write } from '../../scripts/phone/edit'
import { infoOf } from '../../scripts/phone/ios'
import { makeProject } from '../../scripts/phone/project'
import { packageFaults, readRelease, settingFaults } from '../../scripts/phone/release'
import { SANDBOX_MODE } from '../../scripts/phone/sandbox/pages'
import { newPhone } from './nativePhone'
import { logIn } from './phone'

/**
 * Clones beside this one: one with a package for a made-up company, one with the package for an emulator. Capacitor
 * writes its paths into the packages that it finds, so each has its own.
 */
const [folder, sandboxFolder] = ['company', 'sandbox'].map((name) => `${root}.cache/phones/${name}`) as [string, string]
/** The app package within a clone. */
const app = phoneApp.slice(root.length)

beforeAll(async () => {
  for (const clone of [folder, sandboxFolder]) {
    // Clears what a killed run left behind; `force` lets a folder that isn't there pass.
    rmSync(clone, { recursive: true, force: true })
    for (const name of ['package.json', 'capacitor.config.json']) cpSync(root + name, `${clone}/${name}`)
    for (const name of readdirSync(`${root}node_modules`).filter((each) => /^@?capacitor/.test(each))) {
      cpSync(`${root}node_modules/${name}`, `${clone}/node_modules/${name}`, { recursive: true })
    }
  }
  // Has to come before the stubs below, or the sandbox package would be built with the company's
  // settings.
  await buildApp({ isForPhone: true, mode: SANDBOX_MODE, folder: `${sandboxFolder}/${app}` })
  for (const [name, value] of Object.entries(loadEnv('sandbox', root, ['VITE_', 'PLATFORM_']))) {
    // `api.sandbox.test` becomes `api.company.example`. The id is replaced only where it is the
    // whole value, and the iOS test finds the new one again among the URL schemes.
    vi.stubEnv(name, value.replaceAll('sandbox.test', 'company.example').replace(/^wx0+1$/, 'wx1234567890abcdef'))
  }
  await buildApp({ isForPhone: true, isRelease: true, folder: `${folder}/${app}` })
  // Vitest runs a function returned from `beforeAll` after the last test of the file.
  return () => rmSync(`${root}.cache/phones`, { recursive: true, force: true })
}, 300_000)

const read = (file: string, clone = folder) => readFileSync(`${clone}/${file}`, 'utf8')
/**
 * Gives the names in the order of the text, so the comparisons below check the order too. It finds
 * a tag only if `android:name` is its first attribute.
 */
const names = (text: string, tag: string) =>
  [...text.matchAll(new RegExp(`<${tag} android:name="([^"]+)"`, 'g'))].map(([, name]) => name)

test('the package is light and knows nothing of the sandbox; one that does is refused', () => {
  // Both checks return lists of faults. The sandbox package in the next line shows that they do
  // find something, so the empty lists mean more than silence.
  expect([settingFaults(), packageFaults(`${folder}/${app}`)]).toEqual([[], []])
  expect(packageFaults(testedApp).join()).toContain('names the sandbox')
})

test('the map pages run their own scripts without an origin, and others from the map service only', () => {
  for (const name of ['amap-picker', 'map-view']) {
    const page = read(`${app}/hybrid/html/${name}/index.html`)
    // an iPhone refuses a page without an origin what 'self' allows
    expect(page).toMatch(/script-src 'sha256-\S+' 'sha256-\S+' https:\/\/\*\.company\.example;/)
    // Without a `src`, the page's own scripts stand inside it, and the two hashes in the policy
    // are what lets them run.
    expect(page).not.toMatch(/<script [^>]*src=/)
  }
})

test('the project for Android declares everything, and keeps the login on the phone', () => {
  const release = { ...readRelease(), version: '2.10.1', build: 21001 }
  // An older project with another build number, so that the next call has something to replace.
  expect(makeProject('android', folder, { ...release, build: 2 })).toBe('made')
  // Files that can't be made again, in awkward places: without an ending, among the sources, and
  // in the build folder, which is otherwise throwaway.
  const kept = {
    'keys/upload.jks': 'a key',
    'app/upload': 'a key without an ending',
    'app/src/upload.jks': 'a key among sources',
    'app/build/outputs/app-release.apk': 'the last release',
  }
  for (const [name, text] of Object.entries(kept)) write(`${folder}/android/${name}`, text)
  // The target is relative to the link's own folder, so it leads to `android/keys/upload.jks` and
  // has to do so again after the project was moved and remade.
  symlinkSync('keys/upload.jks', `${folder}/android/link.jks`)
  write(`${folder}/android/app/src/main/res/drawable/old.xml`, 'stale')
  renameSync(`${folder}/android`, `${folder}/android.older`) // a run that was killed
  // Now the complete project lies in `android.older` and `android` holds a mere beginning. The
  // kept files have to be fetched from the older folder, which is gone afterwards.
  write(`${folder}/android/half`, '')
  expect(makeProject('android', folder, release)).toBe('made')
  expect(Object.keys(kept).map((name) => read(`android/${name}`))).toEqual(Object.values(kept))
  expect(read('android/link.jks')).toBe('a key')
  // A resource that the new project doesn't have must not slip through with the kept files.
  expect(existsSync(`${folder}/android/app/src/main/res/drawable/old.xml`)).toBe(false)
  const manifest = read('android/app/src/main/AndroidManifest.xml')
  expect(names(manifest, 'uses-permission')).toEqual(
    rights.flatMap(({ android = [] }) => android.map((name) => `android.permission.${name}`)),
  )
  expect(names(manifest, 'package')).toEqual(otherApps.map(({ androidPackage }) => androidPackage))
  // `[^>]+` can't cross the end of a tag, so the three settings have to stand in one tag, in this
  // order.
  expect(manifest).toMatch(/allowBackup="false"[^>]+data_extraction_rules[^>]+usesCleartextTraffic="false"/)
  // `[^]+` runs across line breaks, which a dot would not.
  expect(manifest).toMatch(/action.VIEW[^]+BROWSABLE[^]+scheme="kelvpay" android:host="router"/)
  // Android has separate rules for cloud backup and for the move to a new device; the preferences,
  // which hold the login, have to be left out of both.
  expect(read('android/app/src/main/res/xml/data_extraction_rules.xml').match(/"sharedpref"/g)).toHaveLength(2)
  expect(read('android/app/src/main/res/values/strings.xml')).toContain('name="app_name">酥禾仓<')
  expect(read('android/app/build.gradle')).toMatch(/versionCode 21001\s+versionName "2.10.1"/)
  const code = 'android/app/src/main/java/com/suhecang/buyer'
  // Capacitor sets up its bridge in `super.onCreate`, so a plugin registered after it would be
  // missing there.
  expect(read(`${code}/MainActivity.java`)).toMatch(/registerPlugin\(ExactTextPlugin\.class\);\s+super\.onCreate/)
  expect(existsSync(`${folder}/${code}/ExactTextPlugin.java`)).toBe(true)
  expect(read('android/app/src/main/assets/public/index.html')).toBe(read(`${app}/index.html`))
  expect(existsSync(`${folder}/android.older`)).toBe(false)
  // Both belong to the sandbox project, where a test below asks for them.
  expect(manifest).not.toMatch(/testOnly|networkSecurityConfig/)
  expect(read('android/app/src/main/res/values/styles.xml')).toMatch(
    /NoActionBar" parent="Theme\.AppCompat\.Light\.NoActionBar">\s+<item name="android:forceDarkAllowed">false</,
  )

  writeFileSync(`${folder}/${app}/new.txt`, 'new')
  // The same release over a finished project: the web files are brought up to date, and the
  // manifest stays as it was.
  expect(makeProject('android', folder, release)).toBe('renewed')
  expect(read('android/app/src/main/assets/public/new.txt')).toBe('new')
  expect(read('android/app/src/main/AndroidManifest.xml')).toBe(manifest)
})

test('the project for iOS gives every reason in Chinese, and ships its privacy manifest', () => {
  makeProject('ios', folder, { ...readRelease(), build: 2 })
  const settings = `${folder}/ios/App/App.xcodeproj/project.pbxproj`
  // `replace` with a string changes the first match only, so the old project names the team in one
  // place. The new one is expected to have it in both.
  writeFileSync(
    settings,
    readFileSync(settings, 'utf8').replace('SWIFT_VERSION', 'DEVELOPMENT_TEAM = A1B2C3D4E5; SWIFT_VERSION'),
  )
  makeProject('ios', folder, readRelease())
  const project = readFileSync(settings, 'utf8')
  expect(project.match(/DEVELOPMENT_TEAM = A1B2C3D4E5;/g)).toHaveLength(2)
  expect(project.match(/TARGETED_DEVICE_FAMILY = .+;/g)).toEqual(Array(2).fill('TARGETED_DEVICE_FAMILY = 1;'))
  expect(project).not.toContain('SUPPORTED_PLATFORMS')
  const info = parse(read('ios/App/App/Info.plist')) as Record<string, unknown>
  // Further keys may stand in the file; those listed here have to agree.
  expect(info).toMatchObject({
    ...infoOf(readRelease()),
    CFBundleDisplayName: '酥禾仓',
    CFBundleURLTypes: [{ CFBundleURLSchemes: ['kelvpay'] }, { CFBundleURLSchemes: ['wx1234567890abcdef'] }],
  })
  expect(info).not.toHaveProperty('NSAppTransportSecurity') // plain http would need it
  expect(read('ios/App/App/App.entitlements')).toContain('<string>applinks:pay.company.example</string>')
  const privacy = parse(read('ios/App/App/PrivacyInfo.xcprivacy')) as Record<string, object[]>
  // Entries may hold more than the kind, but the two lists have to agree in length and order, so a
  // missing declaration fails as well as one too many.
  expect(privacy.NSPrivacyAccessedAPITypes).toMatchObject(
    guardedFunctions.map(({ kind }) => ({ NSPrivacyAccessedAPIType: kind })),
  )
  expect(privacy.NSPrivacyCollectedDataTypes).toContainEqual({
    NSPrivacyCollectedDataType: 'NSPrivacyCollectedDataTypeUserID',
    NSPrivacyCollectedDataTypeLinked: true,
    NSPrivacyCollectedDataTypeTracking: false,
    NSPrivacyCollectedDataTypePurposes: [
      'NSPrivacyCollectedDataTypePurposeAppFunctionality',
      'NSPrivacyCollectedDataTypePurposeAnalytics',
    ],
  })

  type Part = { isa: string; files?: string[]; children?: string[]; fileRef?: string; path?: string }
  const { objects } = parse(read('ios/App/App.xcodeproj/project.pbxproj')) as { objects: Record<string, Part> }
  // The build phase lists ids of copies, each copy points to a file by `fileRef`, and that file
  // has the path. Going this way shows that the manifest is really packed, where its mere presence
  // in the folder would not. Entries without a path become undefined, which `arrayContaining`
  // overlooks.
  const copied = Object.values(objects)
    .find(({ isa }) => isa === 'PBXResourcesBuildPhase')
    ?.files?.map((copy) => objects[objects[copy]?.fileRef ?? '']?.path)
  expect(copied).toEqual(expect.arrayContaining(['public', 'PrivacyInfo.xcprivacy']))
})

test('the projects for the sandbox say so, reach it without https and fit no shop', () => {
  for (const platform of ['android', 'ios'] as const) makeProject(platform, sandboxFolder, readRelease(true))
  const main = 'android/app/src/main'
  const manifest = read(`${main}/AndroidManifest.xml`, sandboxFolder)
  expect(manifest).toMatch(/testOnly="true"[^>]+networkSecurityConfig="@xml\/network_security_config"/)
  // Plain http is opened for the machine's own address, where the sandbox listens.
  expect(read(`${main}/res/xml/network_security_config.xml`, sandboxFolder)).toMatch(/"true"><domain .+>127\.0\.0\.1</)
  expect(read(`${main}/res/values/strings.xml`, sandboxFolder)).toContain('name="app_name">酥禾仓沙盒<')
  expect(parse(read('ios/App/App/Info.plist', sandboxFolder))).toMatchObject({
    CFBundleDisplayName: '酥禾仓沙盒',
    NSAppTransportSecurity: { NSAllowsLocalNetworking: true },
  })
  const settings = read('ios/App/App.xcodeproj/project.pbxproj', sandboxFolder)
  // Both build configurations are held to the simulator, so no real device is a target.
  expect(settings.match(/SUPPORTED_PLATFORMS = iphonesimulator;/g)).toHaveLength(2)
})

test.each(['android', 'ios'] as const)(
  '%s: a build for the sandbox has its pictures, files and chat',
  async (system) => {
    const { phone } = await newPhone(system, { sandboxBuild: `${sandboxFolder}/${app}` })
    const page = await phone.start()
    // Counts the pictures that have really loaded, as a broken one has the width 0. It returns the
    // poll without a matcher, so the caller adds one and awaits the whole.
    const seen = (images: Locator) =>
      expect.poll(() =>
        images.evaluateAll((all) => all.filter((image) => (image as HTMLImageElement).naturalWidth).length),
      )
    await page.getByText('跳过').tap()
    await page.getByText('需要位置权限').waitFor()
    await page.getByText('取消', { exact: true }).last().tap()
    await seen(page.locator('img[src*="sandbox.test"]')).toBeGreaterThan(5)

    await page.getByText('购物车', { exact: true }).last().tap()
    await page.getByText('去登录').last().tap()
    await logIn(page, '13800138000')
    await page.getByText(/^结算\(/).waitFor()
    await page.getByText('我的', { exact: true }).last().tap()
    await page.getByText('发票中心').tap()
    await page.getByText('70.5%黑巧克力币').tap()
    await page.getByText('点击预览发票').tap()
    await expect.poll(() => phone.opened.length).toBe(1)
    await page.getByLabel('返回').last().tap()
    // The first step back leaves the invoice, this one the list of invoices, and the entry to the
    // chat is in sight again.
    await page.getByLabel('返回').last().tap()

    await page.getByText('消息/会话').tap()
    const chat = page.frameLocator('iframe')
    await chat.locator('.row', { hasText: '麦田物语烘焙原料' }).waitFor()
    await seen(chat.locator('.row img')).toBeGreaterThan(1)
    await chat.locator('.row', { hasText: '麦田物语烘焙原料' }).tap()
    await chat.locator('input[type=file]').setInputFiles('sandbox/media/files/file/invoice.png')
    await chat.getByText('已收到您发来的[图片]').waitFor()
  },
)
