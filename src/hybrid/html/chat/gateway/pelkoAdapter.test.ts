/*
 * Checks the pure helpers between page and messaging client by plain values, with no connection or
 * stub.
 */
import { expect, it } from 'vitest'
import { mapMessage, sdkErrorCode, targetOf, validatePelkoGatewayUrl } from './pelkoAdapter'

it('takes addresses of the gateway, and no others', () => {
  for (const address of [' wss://im.test/im ', 'ws://127.0.0.1:4100/im#']) {
    expect(validatePelkoGatewayUrl(address)).toBe(address.trim())
  }
  const others = [undefined, '', 'im.test', 'https://im.test', 'ws://', 'ws://a:b@im.test', 'ws://im.test/#part']
  for (const address of others) {
    expect.soft(() => validatePelkoGatewayUrl(address), address).toThrow('Pelko 网关地址无效')
  }
})

it('fills what a message lacks', () => {
  const deliveryDate = new Date(5)
  // The empty groupId falls to `||` and becomes undefined, which toEqual treats as absent;
  // sequenceId 0 passes `??` and stays '0'.
  expect(mapMessage({ id: '1', deliveryDate, groupId: '', sequenceId: 0 })).toEqual({
    id: '1',
    deliveryDate,
    text: '',
    records: [],
    senderId: '',
    sequenceId: '0',
  })
  expect(mapMessage({}).sequenceId).toBe('')
})

it('reads the code of a failure, whatever was thrown', () => {
  // Text counts as a code only with one to six digits, so '1234567' yields none; 1.5 is no
  // integer, and a bare '301' or null has no code property.
  const errors = [{ code: 301 }, { code: '301' }, { code: '1234567' }, { code: 1.5 }, '301', null]
  expect(errors.map(sdkErrorCode)).toEqual([301, 301, undefined, undefined, undefined, undefined])
})

it('sends to the group or to the other user of a conversation', () => {
  const ids = { pelkoGroupId: '1', peerPelkoUserId: '2' }
  expect([
    targetOf({ transportType: 2, ...ids }),
    targetOf({ transportType: 1, ...ids }),
    targetOf({ transportType: 1 }),
  ]).toEqual(['1', '2', ''])
})
