/*
 * Changes the values of `.env` in one way per row, puts them into the process environment and
 * checks what `isUnprepared` and `settingFaults` make of them. Both compare the settings in force
 * with `.env` itself, and variables of the process win over the env files there, so the stubs
 * decide.
 */
import { readFileSync } from 'node:fs'
import { parseEnv } from 'node:util'
import { expect, test, vi } from 'vitest'
import { root } from '../install.mjs'
import { isUnprepared, settingFaults } from './release'

const given = Object.entries(parseEnv(readFileSync(`${root}.env`, 'utf8')))
/**
 * Turns `wx0000000000000001` into `wx12` and moves sandbox hosts to another domain. Other values,
 * such as paths, stay as they are, but count as stated once they are stubbed.
 */
const ofCompany = (value = '') => value.replaceAll('sandbox.test', 'company.example').replace(/^wx0+1$/, 'wx12')

// A single changed sandbox value already ends `isUnprepared`, while `isFit` needs every one
// replaced in the right form and every path stated.
test.each([
  ['nothing', (value?: string) => value, { isUnprepared: true, isFit: false }],
  ['every address', ofCompany, { isUnprepared: false, isFit: true }],
  [
    'only one, without https',
    (value = '', name = '') => (name === 'VITE_API_BASE_URL' ? 'http://a.b/' : value),
    { isUnprepared: false, isFit: false },
  ],
  [
    'one without https',
    (value = '', name = '') => (name === 'PLATFORM_HOSTS' ? 'https://a.b http://c.d' : ofCompany(value)),
    { isUnprepared: false, isFit: false },
  ],
  [
    'an empty one',
    (value = '', name = '') => (name === 'VITE_API_BASE_URL' ? '' : ofCompany(value)),
    { isUnprepared: false, isFit: false },
  ],
  [
    'no host for uploads',
    (value = '', name = '') => (name === 'PLATFORM_HOSTS' ? ' ' : ofCompany(value)),
    { isUnprepared: false, isFit: false },
  ],
  [
    'hosts with a comma between',
    (value = '', name = '') => (name === 'PLATFORM_HOSTS' ? 'https://a.b,https://c.d' : ofCompany(value)),
    { isUnprepared: false, isFit: false },
  ],
  [
    'every address, and leaves a path to the sandbox',
    (value = '', name = '') => (name === 'VITE_ADDRESS_API' ? undefined : ofCompany(value)),
    { isUnprepared: false, isFit: false },
  ],
  [
    'one without a protocol',
    (value = '', name = '') => (name === 'VITE_API_BASE_URL' ? 'api.company.example' : ofCompany(value)),
    { isUnprepared: false, isFit: false },
  ],
])('the company has given %s', (_, choose, found) => {
  // `undefined` removes the variable: `pathFaults` doesn't fall back to `.env` for a path, so it
  // is reported unless a production env file states it.
  for (const [name, value] of given) vi.stubEnv(name, choose(value, name))
  expect({ isUnprepared: isUnprepared(), isFit: !settingFaults().length }).toEqual(found)
  vi.unstubAllEnvs()
})
