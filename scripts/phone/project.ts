import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { cpSync, existsSync, lstatSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { relative } from 'node:path'
import { root } from '../install.mjs'
import { finishAndroid } from './android.ts'
import { finishIos } from './ios.ts'
import { readSettings, type Release } from './release.ts'

export type Platform = 'android' | 'ios'
const finish = { android: finishAndroid, ios: finishIos }

const { version } = JSON.parse(readFileSync(`${root}node_modules/@capacitor/android/package.json`, 'utf8')) as {
  version: string
}

/**
 * Capacitor's command line wants a newer Node than everything else here, so npm brings both for this one call. Its
 * templates are those of the version that the app is built with: their texts are edited.
 */
function capacitor(folder: string, command: 'add' | 'copy', platform: Platform): void {
  const tools = ['--package=node@24', `--package=@capacitor/cli@${version}`]
  const isWindows = process.platform === 'win32'
  const { status, stdout, stderr } = spawnSync(
    isWindows ? 'npm.cmd' : 'npm',
    ['exec', '--yes', ...tools, '--', 'cap', command, platform],
    { cwd: folder, encoding: 'utf8', env: { ...process.env, CI: '1' }, shell: isWindows },
  )
  if (status !== 0) throw new Error(`Capacitor could not ${command} ${platform}:\n${stdout}${stderr}`)
}

/** Stands for everything that a project is made from, but the app package. */
function sourcesOf(platform: Platform, folder: string, release: Release): string {
  const scripts = readdirSync(`${root}scripts/phone`, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && !/\.test\.ts$/.test(entry.name))
    .map((entry) => `${entry.parentPath}/${entry.name}`)
    .sort()
  const others = ['package-lock.json', 'capacitor.config.json', 'scripts/icons/common/brand/icon.svg']
  // Capacitor writes paths into the packages for iOS, and their next installation undoes it
  const packages =
    platform === 'ios'
      ? readdirSync(`${folder}/node_modules/@capacitor`)
          .map((name) => `${folder}/node_modules/@capacitor/${name}/Package.swift`)
          .filter((file) => existsSync(file))
      : []
  const hash = createHash('sha256').update(JSON.stringify([release, readSettings(release.isSandbox)]))
  for (const file of [...others.map((name) => root + name), ...scripts, ...packages]) hash.update(readFileSync(file))
  return hash.digest('hex')
}

/** What this command, Capacitor and the builds make anew, the mark of a whole project too: an older one's is stale. */
const remade =
  /(^|\/)(build|\.gradle|src|capacitor-cordova-\w+-plugins|\.made-from)$|^App\/(App|CapApp-SPM|Pods|.+\.(xcodeproj|xcworkspace))$/

/**
 * What a developer has put into the older project, under whatever name: no buyer can update to an app that another key
 * has signed. Keys stay wherever they are, and so do finished apps.
 */
function carryOver(from: string, to: string): void {
  const isRemade = (path: string) => remade.test(relative(from, path).replaceAll('\\', '/'))
  // a link, to a key that lies elsewhere say, can't be copied over itself
  const isMissing = (path: string, copy: string) =>
    lstatSync(path).isDirectory() || !lstatSync(copy, { throwIfNoEntry: false })
  const carry = (name: string, filter: typeof isMissing) =>
    cpSync(`${from}/${name}`, `${to}/${name}`, { recursive: true, verbatimSymlinks: true, filter })

  carry('', (path, copy) => !isRemade(path) && isMissing(path, copy))
  const keys = readdirSync(from, { recursive: true, encoding: 'utf8' }).filter((name) =>
    /\.(jks|keystore)$/i.test(name),
  )
  for (const name of [...keys, 'app/build/outputs']) {
    if (existsSync(`${from}/${name}`)) carry(name, isMissing)
  }
}

/**
 * Makes `android/` or `ios/` in a folder with the app package. Where only the package has changed, the project gets the
 * new one. Any other project gives way to a new one, so nothing in it is ever stale, but for the developer's keys; when
 * this fails, the older one stays.
 */
export function makeProject(platform: Platform, folder: string, release: Release): 'made' | 'renewed' {
  const project = `${folder}/${platform}`
  const mark = `${project}/.made-from`
  const older = `${project}.older`
  if (existsSync(older) && !existsSync(mark)) {
    // the last run was ended half-way
    if (existsSync(project)) carryOver(project, older)
    rmSync(project, { recursive: true, force: true })
    renameSync(older, project)
  }
  rmSync(older, { recursive: true, force: true })

  const sources = sourcesOf(platform, folder, release)
  if (existsSync(mark) && readFileSync(mark, 'utf8') === sources) {
    rmSync(mark) // half a copy must not count
    capacitor(folder, 'copy', platform)
    writeFileSync(mark, sources)
    return 'renewed'
  }
  if (existsSync(project)) renameSync(project, older)
  try {
    capacitor(folder, 'add', platform)
    finish[platform](project, release, older)
    if (existsSync(older)) carryOver(older, project)
    writeFileSync(mark, sourcesOf(platform, folder, release))
    rmSync(older, { recursive: true, force: true })
  } catch (failure) {
    rmSync(project, { recursive: true, force: true })
    if (existsSync(older)) renameSync(older, project)
    throw failure
  }
  return 'made'
}
