import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { root } from '../install.mjs'
import { guardedFunctions, otherApps, returnAddress, rights } from './declarations'

const sources = readdirSync(`${root}src`, { recursive: true })
  .map(String)
  .filter((file) => /(?<!\.test)\.(ts|vue)$/.test(file))
  .map((file) => readFileSync(`${root}src/${file}`, 'utf8'))
const code = sources.join('\n')
const findAll = (pattern: RegExp, text = code) => [
  ...new Set([...text.matchAll(pattern)].map(([, found = '']) => found)),
]

/** What a plugin's manual asks for, but only for what this app doesn't do with it: reading and filling foreign albums. */
const forOthers = /^(READ|WRITE)_(EXTERNAL_STORAGE|MEDIA_\w+)$/

/** Manuals that say it in other words, and what web pages ask of the phone by themselves. */
const inOtherWords: [use: RegExp, needs: string[]][] = [
  [/@capacitor\/barcode-scanner/, ['CAMERA', 'NSCameraUsageDescription']],
  [/@capacitor\/network/, ['ACCESS_NETWORK_STATE']],
  [/\bcapture = '/, ['CAMERA', 'NSCameraUsageDescription']],
  [/navigator\.geolocation/, ['ACCESS_FINE_LOCATION', 'NSLocationWhenInUseUsageDescription']],
  [/getUserMedia/, ['RECORD_AUDIO', 'NSMicrophoneUsageDescription']],
  [/\bfetch\(/, ['INTERNET']],
]

test('every right that the app uses is declared, and no other', () => {
  const plugins = findAll(/(?:from |import\()'((?:@capacitor[\w-]*\/|capacitor-)[\w-]+)'/g)
  expect(plugins.length).toBeGreaterThan(10)
  const needed = plugins.flatMap((plugin) =>
    findAll(
      /\b(?:android\.permission\.)?((?<=permission\.)[A-Z_]+|NS\w+UsageDescription|NSPrivacyAccessedAPICategory\w+)\b/g,
      readFileSync(`${root}node_modules/${plugin}/README.md`, 'utf8'),
    ),
  )
  needed.push(...inOtherWords.flatMap(([use, needs]) => (use.test(code) ? needs : [])))
  const declared = [
    ...rights.flatMap(({ android = [], ios = [] }) => [...android, ...ios]),
    ...guardedFunctions.map(({ kind }) => kind),
  ]
  expect(declared.sort()).toEqual([...new Set(needed)].filter((name) => !forOthers.test(name)).sort())
  for (const { ios, reason } of rights) expect(!ios || /^用于\p{Script=Han}/u.test(reason ?? '')).toBe(true)
})

test('every other app that this one opens is named, and the way back', () => {
  const packages = findAll(/'(com\.[a-z]+\.[\w.]+)'/g)
  const schemes = findAll(/'([a-z][\w+.-]*):\/\//g).filter((scheme) => !/^(https?|wss?|file|blob)$/.test(scheme))
  expect(packages).not.toEqual([])
  expect(otherApps.map(({ androidPackage }) => androidPackage)).toEqual(expect.arrayContaining(packages))
  expect([returnAddress.scheme, ...otherApps.flatMap(({ iosSchemes }) => iosSchemes)]).toEqual(
    expect.arrayContaining(schemes),
  )
  expect(code).toContain(`'${returnAddress.scheme}://${returnAddress.host}/'`)
})
