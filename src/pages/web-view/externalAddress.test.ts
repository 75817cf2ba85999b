/*
 * Checks which link texts become an https address and which host is named as foreign.
 */
import { expect, test } from 'vitest'
import { foreignHost, toExternalAddress } from './externalAddress'

// The address ending in "%A" breaks off inside an escape, so decoding throws and gives "".
test.each([
  [' https://www.example.com/a?b=%2F ', 'https://www.example.com/a?b=%2F'],
  ['https%3A%2F%2Fwww.example.com%2Fa', 'https://www.example.com/a'],
  ['http://www.example.com', ''],
  ['https://www.example.com/a b', ''],
  ['https://www.example.com:99999/', ''],
  ['https%3A%2F%2F%E0%A4%A', ''],
  ['javascript:alert(1)//https://a', ''],
  [undefined, ''],
])('%s', (text, address) => expect(toExternalAddress(text)).toBe(address))

// "notsandbox.test" shares the ending but not the dot before it; what stands before "@" is no
// host.
test.each([
  ['https://www.sandbox.test/a', ''],
  ['https://sandbox.test', ''],
  ['https://notsandbox.test/', 'notsandbox.test'],
  ['https://www.sandbox.test@login.example.com/', 'login.example.com'],
])('the bar names the host of %s: "%s"', (address, host) => expect(foreignHost(address)).toBe(host))
