import { copyFileSync, existsSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { build, parse, type PlistValue } from 'plist'
import { root } from '../install.mjs'
import { collectedData, guardedFunctions, otherApps, returnAddress, rights } from './declarations.ts'
import { edit, write } from './edit.ts'
import type { Release } from './release.ts'
import { SANDBOX_NAME } from './sandbox/pages.ts'

/** Plain http: iOS before 17 allows it for the whole local network or for nobody there. */
const sandboxInfo = {
  CFBundleDisplayName: SANDBOX_NAME,
  NSAppTransportSecurity: { NSAllowsLocalNetworking: true },
}

/** What the app adds to the template's `Info.plist`. */
export const infoOf = ({ wechatAppId, isSandbox }: Release): Record<string, PlistValue> => ({
  CFBundleDevelopmentRegion: 'zh-Hans', // the system's own buttons speak it too
  UIUserInterfaceStyle: 'Light',
  // both, or the phone's file app doesn't show what the buyer has saved
  UIFileSharingEnabled: true,
  LSSupportsOpeningDocumentsInPlace: true,
  ...Object.fromEntries(rights.flatMap(({ ios = [], reason }) => ios.map((key) => [key, reason]))),
  LSApplicationQueriesSchemes: otherApps.flatMap(({ iosSchemes }) => iosSchemes),
  // WeChat comes back to the scheme that it knows the app by, or to the universal link
  CFBundleURLTypes: [returnAddress.scheme, wechatAppId].map((scheme) => ({
    CFBundleURLName: scheme,
    CFBundleURLSchemes: [scheme],
  })),
  ...(isSandbox && sandboxInfo),
})

const privacy = {
  NSPrivacyTracking: false,
  NSPrivacyTrackingDomains: [],
  NSPrivacyAccessedAPITypes: guardedFunctions.map((each) => ({
    NSPrivacyAccessedAPIType: each.kind,
    NSPrivacyAccessedAPITypeReasons: each.reasons,
  })),
  NSPrivacyCollectedDataTypes: collectedData.flatMap(({ kinds, purposes }) =>
    kinds.map((kind) => ({
      NSPrivacyCollectedDataType: `NSPrivacyCollectedDataType${kind}`,
      NSPrivacyCollectedDataTypeLinked: true,
      NSPrivacyCollectedDataTypeTracking: false,
      NSPrivacyCollectedDataTypePurposes: purposes.map((purpose) => `NSPrivacyCollectedDataTypePurpose${purpose}`),
    })),
  ),
}

/** Xcode copies only what its project lists: the file, its place in the folder, and its copy into the app. */
const privacyFile = 'PrivacyInfo.xcprivacy'
const [FILE, COPY] = ['5A0CAC0000000000000000F1', '5A0CAC0000000000000000C1']

const settingsIn = (folder: string) => `${folder}/App/App.xcodeproj/project.pbxproj`

/** Who signs the app: a developer chooses it in Xcode, once. */
function readTeam(folder: string): string {
  const settings = existsSync(settingsIn(folder)) ? readFileSync(settingsIn(folder), 'utf8') : ''
  return /DEVELOPMENT_TEAM = \w+;/.exec(settings)?.[0] ?? ''
}

/** From Capacitor's template to this app. */
export function finishIos(folder: string, release: Release, older: string): void {
  const { version, build: number, universalLink } = release
  const app = `${folder}/App/App`
  const info = parse(readFileSync(`${app}/Info.plist`, 'utf8')) as Record<string, PlistValue>
  write(`${app}/Info.plist`, build({ ...info, ...infoOf(release) }))
  write(`${app}/${privacyFile}`, build(privacy))
  write(
    `${app}/App.entitlements`,
    build({ 'com.apple.developer.associated-domains': [`applinks:${new URL(universalLink).hostname}`] }),
  )
  edit(settingsIn(folder), [
    [
      '/* End PBXBuildFile section */',
      `		${COPY} /* ${privacyFile} in Resources */ = {isa = PBXBuildFile; fileRef = ${FILE} /* ${privacyFile} */; };
/* End PBXBuildFile section */`,
    ],
    [
      '/* End PBXFileReference section */',
      `		${FILE} /* ${privacyFile} */ = {isa = PBXFileReference; lastKnownFileType = text.xml; path = ${privacyFile}; sourceTree = "<group>"; };
/* End PBXFileReference section */`,
    ],
    [/(?<=\n)(?=\t+\w+ \/\* Info\.plist \*\/,)/g, `				${FILE} /* ${privacyFile} */,\n`],
    [/(?<=\n)(?=\t+\w+ \/\* config\.xml in Resources \*\/,)/g, `				${COPY} /* ${privacyFile} in Resources */,\n`],
    ['developmentRegion = en;', 'developmentRegion = "zh-Hans";'],
    [/\ten,\n/g, '\t"zh-Hans",\n'],
    ['TARGETED_DEVICE_FAMILY = "1,2";', 'TARGETED_DEVICE_FAMILY = 1;'], // an iPad shows it as a phone does
    ['CURRENT_PROJECT_VERSION = 1;', `CURRENT_PROJECT_VERSION = ${number};`],
    ['MARKETING_VERSION = 1.0;', `MARKETING_VERSION = ${version};`],
    [
      'INFOPLIST_FILE = App/Info.plist;',
      'INFOPLIST_FILE = App/Info.plist;\n				CODE_SIGN_ENTITLEMENTS = App/App.entitlements;' + readTeam(older),
    ],
  ])

  // only a simulator finds the sandbox there, and nothing that it runs can go to the shop
  if (release.isSandbox) {
    edit(settingsIn(folder), [['SDKROOT = iphoneos;', 'SDKROOT = iphoneos;\n				SUPPORTED_PLATFORMS = iphonesimulator;']])
  }

  const assets = `${app}/Assets.xcassets`
  copyFileSync(`${root}scripts/phone/pictures/icon.png`, `${assets}/AppIcon.appiconset/AppIcon-512@2x.png`)
  const start = `${assets}/Splash.imageset`
  for (const file of readdirSync(start)) rmSync(`${start}/${file}`)
  copyFileSync(`${root}scripts/phone/pictures/start.png`, `${start}/start.png`)
  const images = [{ idiom: 'universal', filename: 'start.png' }]
  write(`${start}/Contents.json`, JSON.stringify({ images, info: { version: 1, author: 'xcode' } }, null, 2))
}
