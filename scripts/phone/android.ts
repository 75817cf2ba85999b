/*
 * Turns Capacitor's Android template into this app's project by replacing known pieces of its
 * files in place. Lines for the manifest are built from the tables in declarations.ts as the
 * module loads; finishAndroid sets them in, then adds the version, the native plugin, the icons
 * and the start screen. A sandbox build takes the same steps, with makeTestBuild changing the
 * manifest and the name in between. The replacements look for the template's own wording, and
 * several of those texts are gone after one run, so each run needs a fresh template.
 */
import { copyFileSync, readdirSync, rmSync } from 'node:fs'
import { root } from '../install.mjs'
import { otherApps, returnAddress, rights } from './declarations.ts'
import { edit, write } from './edit.ts'
import { mark, markColour, pageColour, roundedSquare } from './pictures.ts'
import type { Release } from './release.ts'
import { SANDBOX_NAME, sandboxAddress } from './sandbox/pages.ts'

const lines = (list: string[]) => list.join('\n    ')

const permissions = rights.flatMap(({ android = [] }) =>
  android.map((name) => `<uses-permission android:name="android.permission.${name}" />`),
)
/**
 * required="false" matters because Android takes a permission such as CAMERA to imply that the
 * hardware is required, and the shop would then hide the app from devices without it.
 */
const features = rights.flatMap(({ androidFeature }) =>
  androidFeature ? `<uses-feature android:name="${androidFeature}" android:required="false" />` : [],
)
const queries = otherApps.map(({ androidPackage }) => `    <package android:name="${androidPackage}" />`)

/**
 * Takes the place of the activity's closing tag, so it has to end with that tag itself.
 */
const returnFilter = `
            <intent-filter>
                <action android:name="android.intent.action.VIEW" />
                <category android:name="android.intent.category.DEFAULT" />
                <category android:name="android.intent.category.BROWSABLE" />
                <data android:scheme="${returnAddress.scheme}" android:host="${returnAddress.host}" />
            </intent-filter>

        </activity>`

/**
 * One exclusion for each storage domain; the same list serves cloud backup and the move to a new
 * phone.
 */
const everything = ['root', 'file', 'database', 'sharedpref', 'external']
  .map((domain) => `<exclude domain="${domain}" path="." />`)
  .join('')

const xml = (body: string) => `<?xml version="1.0" encoding="utf-8"?>\n${body}\n`

/** A picture of paths, on a field of `size` units; each is drawn in the logo's own units, moved and enlarged. */
const vector = (size: number, scale: number, paths: [colour: string, path: string][]) => {
  // Brings the logo's middle, (18, 20) in its own units, to the middle of the field after scaling.
  // For size 108 and scale 2.2: 54 - 39.6 = 14.4 across and 54 - 44 = 10.0 down.
  const [x, y] = [18, 20].map((middle) => (size / 2 - middle * scale).toFixed(1))
  return xml(`<vector xmlns:android="http://schemas.android.com/apk/res/android"
    android:width="${size}dp" android:height="${size}dp" android:viewportWidth="${size}" android:viewportHeight="${size}">
    <group android:scaleX="${scale}" android:scaleY="${scale}" android:translateX="${x}" android:translateY="${y}">
${paths.map(([colour, path]) => `        <path android:fillColor="${colour}" android:pathData="${path}" />`).join('\n')}
    </group>
</vector>`)
}

/** Android installs a test build only from the developer's machine, and no shop takes it. */
function makeTestBuild(main: string): void {
  edit(`${main}/AndroidManifest.xml`, [
    [
      '<application',
      `<application
        android:testOnly="true"
        android:networkSecurityConfig="@xml/network_security_config"`,
    ],
  ])
  // The rule takes a bare host, so scheme and port are dropped. From Android 7 on, such a file
  // overrides the manifest's usesCleartextTraffic="false", which opens plain HTTP to this one
  // host.
  const { hostname } = new URL(sandboxAddress)
  const domain = `<domain includeSubdomains="false">${hostname}</domain>`
  write(
    `${main}/res/xml/network_security_config.xml`,
    xml(
      `<network-security-config>\n    <domain-config cleartextTrafficPermitted="true">${domain}</domain-config>\n</network-security-config>`,
    ),
  )
  edit(`${main}/res/values/strings.xml`, [['>酥禾仓<', `>${SANDBOX_NAME}<`]])
}

/** From Capacitor's template to this app. */
export function finishAndroid(folder: string, { version, build, isSandbox }: Release): void {
  const main = `${folder}/app/src/main`
  edit(`${main}/AndroidManifest.xml`, [
    [
      'android:allowBackup="true"',
      // the login lies with everything else that the app keeps; newer phones take a rule of their own for a change of phones
      `android:allowBackup="false"
        android:dataExtractionRules="@xml/data_extraction_rules"
        android:usesCleartextTraffic="false"`,
    ],
    ['\n        </activity>', returnFilter],
    ['<uses-permission android:name="android.permission.INTERNET" />', lines([...permissions, ...features])],
    ['\n</manifest>', `\n\n    <queries>\n    ${lines(queries)}\n    </queries>\n</manifest>`],
  ])
  write(
    `${main}/res/xml/data_extraction_rules.xml`,
    xml(
      `<data-extraction-rules>\n    <cloud-backup>${everything}</cloud-backup>\n    <device-transfer>${everything}</device-transfer>\n</data-extraction-rules>`,
    ),
  )
  if (isSandbox) makeTestBuild(main)
  // Android compares versionCode when it updates an app; versionName is merely shown to people.
  edit(`${folder}/app/build.gradle`, [
    ['versionCode 1', `versionCode ${build}`],
    ['versionName "1.0"', `versionName "${version}"`],
  ])

  const code = `${main}/java/com/suhecang/buyer`
  copyFileSync(`${root}scripts/phone/native/ExactTextPlugin.java`, `${code}/ExactTextPlugin.java`)
  // The plugin has to be registered before super.onCreate, where Capacitor builds its bridge from
  // the plugins known by then.
  edit(`${code}/MainActivity.java`, [
    ['super.onCreate(', 'registerPlugin(ExactTextPlugin.class);\n        super.onCreate('],
  ])

  // The template's own pictures go: every phone of this app draws vectors.
  for (const name of readdirSync(`${main}/res`)) {
    // Removes drawable, drawable-land-hdpi or mipmap-hdpi, but keeps mipmap-anydpi-v26, whose
    // files are edited below, and values. This must come before the new vectors are written, since
    // they go into res/drawable.
    if (/^(drawable|mipmap-(?!anydpi))/.test(name)) rmSync(`${main}/res/${name}`, { recursive: true })
  }
  write(`${main}/res/drawable/ic_launcher_foreground.xml`, vector(108, 2.2, [['#FFFFFF', mark]]))
  write(
    `${main}/res/drawable/start_picture.xml`,
    vector(288, 2, [
      [markColour, roundedSquare],
      ['#FFFFFF', mark],
    ]),
  )
  for (const shape of ['ic_launcher', 'ic_launcher_round']) {
    // The template's adaptive icons refer to pictures in the mipmap folders just removed; the new
    // foreground is a drawable.
    edit(`${main}/res/mipmap-anydpi-v26/${shape}.xml`, [['@mipmap/', '@drawable/']])
  }
  edit(`${main}/res/values/ic_launcher_background.xml`, [['#FFFFFF', markColour]])
  edit(`${main}/res/values/styles.xml`, [
    [
      // the app's own pages would be inverted, and words vanish
      'Theme.AppCompat.DayNight.NoActionBar">',
      'Theme.AppCompat.Light.NoActionBar">\n        <item name="android:forceDarkAllowed">false</item>',
    ],
    [
      '<item name="android:background">@drawable/splash</item>',
      `<item name="windowSplashScreenBackground">${pageColour}</item>
        <item name="windowSplashScreenAnimatedIcon">@drawable/start_picture</item>`,
    ],
  ])
}
