import { spawnSync } from 'node:child_process'
import { existsSync, renameSync, rmSync } from 'node:fs'
import { finishAndroid } from './android.ts'
import { finishIos } from './ios.ts'
import type { Release } from './release.ts'

export type Platform = 'android' | 'ios'
const finish = { android: finishAndroid, ios: finishIos }

/** Capacitor's command line wants a newer Node than everything else here, so npm brings both for this one call. */
function addPlatform(folder: string, platform: Platform): void {
  const tools = ['--package=node@24', '--package=@capacitor/cli@9']
  const isWindows = process.platform === 'win32'
  const { status, stdout, stderr } = spawnSync(
    isWindows ? 'npm.cmd' : 'npm',
    ['exec', '--yes', ...tools, '--', 'cap', 'add', platform],
    { cwd: folder, encoding: 'utf8', env: { ...process.env, CI: '1' }, shell: isWindows },
  )
  if (status !== 0) throw new Error(`Capacitor could not make the project:\n${stdout}${stderr}`)
}

/**
 * Makes `android/` or `ios/` in a folder with the app package. An older project gives way to a new one, so nothing in it
 * is ever stale; when this fails, the older one stays.
 */
export function makeProject(platform: Platform, folder: string, release: Release): void {
  const project = `${folder}/${platform}`
  const older = `${project}.older`
  if (existsSync(project)) {
    rmSync(older, { recursive: true, force: true })
    renameSync(project, older)
  }
  try {
    addPlatform(folder, platform)
    finish[platform](project, release, older)
    rmSync(older, { recursive: true, force: true })
  } catch (failure) {
    rmSync(project, { recursive: true, force: true })
    if (existsSync(older)) renameSync(older, project)
    throw failure
  }
}
