/*
 * Compares the tables in declarations.ts with what the app's sources and its plugins really use.
 * The sources are read once into a single text, which regular expressions search for plugins,
 * packages and address schemes; each plugin is then looked up in node_modules, in its manual and
 * its Android code. A new plugin or a new use in the code thus fails here until the tables name
 * what it needs.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { root } from '../install.mjs'
import { guardedFunctions, otherApps, returnAddress, rights, unusedRights } from './declarations'
import { infoOf } from './ios'

/**
 * Tests are left out, so a name that appears in a test alone demands no right.
 */
const sources = readdirSync(`${root}src`, { recursive: true })
  .map(String)
  .filter((file) => /(?<!\.test)\.(ts|vue)$/.test(file))
  .map((file) => readFileSync(`${root}src/${file}`, 'utf8'))
const code = sources.join('\n')
/**
 * Returns what the pattern's first group caught, each value once; a pattern without a group would
 * yield just ''.
 */
const findAll = (pattern: RegExp, text = code) => [
  ...new Set([...text.matchAll(pattern)].map(([, found = '']) => found)),
]

/** Manuals that say it in other words, and what web pages ask of the phone by themselves. */
const inOtherWords: [use: RegExp, needs: string[]][] = [
  [/@capacitor\/barcode-scanner/, ['CAMERA', 'NSCameraUsageDescription']],
  [/@capacitor\/network/, ['ACCESS_NETWORK_STATE']],
  [/\bcapture = '/, ['CAMERA', 'NSCameraUsageDescription']],
  [/navigator\.geolocation/, ['ACCESS_FINE_LOCATION', 'NSLocationWhenInUseUsageDescription']],
  [/getUserMedia/, ['RECORD_AUDIO', 'NSMicrophoneUsageDescription']],
  [/\bfetch\(/, ['INTERNET']],
]

const plugins = findAll(/(?:from |import\()'((?:@capacitor[\w-]*\/|capacitor-)[\w-]+)'/g)
const manualOf = (plugin: string) => readFileSync(`${root}node_modules/${plugin}/README.md`, 'utf8')

/** The rights that a plugin's code for Android names, asked for or merged into the app's manifest. */
function androidRights(plugin: string): string[] {
  const folder = `${root}node_modules/${plugin}/android`
  if (!existsSync(folder)) return []
  return readdirSync(folder, { recursive: true })
    .filter((file) => /\.(java|kt|xml)$/.test(String(file)))
    .flatMap((file) => findAll(/\bpermission\.([A-Z_]+)\b/g, readFileSync(`${folder}/${String(file)}`, 'utf8')))
}

test('every right that the app and its plugins use is declared, and no other', () => {
  // Were the pattern to stop matching, there would be few plugins left to check; this makes that
  // visible.
  expect(plugins.length).toBeGreaterThan(10)
  const needed = plugins.flatMap((plugin) => {
    const named = new Set(androidRights(plugin))
    const unused = unusedRights.find((each) => each.plugin === plugin)?.names ?? []
    // An excuse has to stay true: once the plugin drops the name, its entry in unusedRights fails
    // here.
    expect([...named], `${plugin} no longer names what it is excused from`).toEqual(expect.arrayContaining(unused))
    const ofIos = findAll(/\b(NS\w+UsageDescription|NSPrivacyAccessedAPICategory\w+)\b/g, manualOf(plugin))
    // Excuses count for one plugin at a time. If another plugin names READ_EXTERNAL_STORAGE
    // without an excuse, it is needed after all.
    return [...ofIos, ...[...named].filter((name) => !unused.includes(name))]
  })
  needed.push(...inOtherWords.flatMap(([use, needs]) => (use.test(code) ? needs : [])))
  const declared = [
    ...rights.flatMap(({ android = [], ios = [] }) => [...android, ...ios]),
    ...guardedFunctions.map(({ kind }) => kind),
  ]
  // Equality works both ways, so a right that nothing uses fails as well. The declared list keeps
  // its duplicates, so naming a right twice fails too.
  expect(declared.sort()).toEqual([...new Set(needed)].sort())
  // A right with iOS keys needs a reason that starts with 用于 and goes on in Chinese; rights for
  // Android alone pass.
  for (const { ios, reason } of rights) expect(!ios || /^用于\p{Script=Han}/u.test(reason ?? '')).toBe(true)
})

test("Info.plist has every key that the plugins' manuals ask for", () => {
  const release = { version: '1.0.0', build: 1, wechatAppId: 'wx1', universalLink: '', isSandbox: false }
  // Picks up keys that a manual writes in backticks or in <key> tags.
  const wanted = plugins.flatMap((plugin) =>
    findAll(/(?:`|<key>)((?:NS|UI|LS|CF)[A-Z]\w+)(?:`|<\/key>)/g, manualOf(plugin)),
  )
  expect(wanted).toContain('UIFileSharingEnabled')
  const ofItsParts = /^(NSPrivacy\w+|CFBundleURL(Name|Schemes))$/ // in the privacy manifest, or below another key
  const keys = Object.keys(infoOf(release))
  expect(keys).toEqual(expect.arrayContaining(wanted.filter((key) => !ofItsParts.test(key))))
})

test('every other app that this one opens is named, and the way back', () => {
  const packages = findAll(/'(com\.[a-z]+\.[\w.]+)'/g)
  // Schemes of the web and the browser itself open no other app.
  const schemes = findAll(/'([a-z][\w+.-]*):\/\//g).filter((scheme) => !/^(https?|wss?|file|blob)$/.test(scheme))
  expect(packages).not.toEqual([])
  // Goes one way: what the code names must be in the table, while the table may hold more.
  expect(otherApps.map(({ androidPackage }) => androidPackage)).toEqual(expect.arrayContaining(packages))
  expect([returnAddress.scheme, ...otherApps.flatMap(({ iosSchemes }) => iosSchemes)]).toEqual(
    expect.arrayContaining(schemes),
  )
  expect(code).toContain(`'${returnAddress.scheme}://${returnAddress.host}/'`)
})
