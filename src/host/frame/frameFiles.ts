import { Capacitor } from '@capacitor/core'
import { savesData } from '../network'

/** A page of the app that may soon stand in a frame: the browser keeps its files until then. On phones they are there. */
export async function expectFrame(address: string): Promise<void> {
  if (Capacitor.isNativePlatform() || savesData()) return
  const load = (file: string) => fetch(file).then((answer) => answer.text())
  const files = (await load(address)).matchAll(/(?:src|href)="(\/hybrid\/[^"]+)"/g)
  await Promise.all([...new Set([...files].map(([, file = '']) => file))].map(load))
}
