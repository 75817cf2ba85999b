/*
 * Checks that the pause between two writes on a phone cannot cost the buyer his last word.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { hideApp } from '@/host/appLife'
import { getItem } from '@/host/storage'
import { memoryStorage, replaceHost } from '@/host/testing'
import { installKeptForms, keepForm } from './keptForms'

vi.mock('@/host/phone', () => ({ onPhone: true }))

test('a phone keeps the last word that was typed before the app was left', () => {
  replaceHost({ storage: memoryStorage() })
  setActivePinia(createPinia())
  installKeptForms()
  // The first text is written at once and starts the pause; the second falls into it and stays in
  // memory until the app is hidden.
  for (const text of ['面', '面粉']) keepForm('7 form', { typed: { text } }, true)
  expect(getItem('open_forms')).not.toContain('面粉') // it writes now and then
  hideApp()
  expect(getItem('open_forms')).toContain('面粉')
})
