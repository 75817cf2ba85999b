import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { PelkoNotification, PelkoRequest } from '../codec/envelopes'
import type { RecordInput } from '../codec/wire'
import { PelkoClient } from '../PelkoClient'
import { fakeGateway, type GatewaySocket } from '../testing'

let gateway: ReturnType<typeof fakeGateway>
let client: PelkoClient
let socket: GatewaySocket
beforeEach(async () => {
  vi.useFakeTimers({ now: 1_000_000 })
  gateway = fakeGateway()
  client = new PelkoClient()
  const login = client.userService.login({ userId: '42', password: 'secret', storePassword: true })
  socket = gateway.sockets[0] as GatewaySocket
  socket.open()
  await vi.advanceTimersByTimeAsync(0)
  socket.answer()
  await login
})
afterEach(() => {
  gateway.restore()
  vi.useRealTimers()
})

type Data = RecordInput<typeof PelkoNotification>['data']
async function ask(call: (client: PelkoClient) => Promise<unknown>, data?: Data) {
  const result = call(client)
  await vi.advanceTimersByTimeAsync(0)
  return { request: socket.answer({ data }), result: await result }
}

describe('users, groups and conversations', () => {
  it.each<[string, (c: PelkoClient) => Promise<unknown>, PelkoRequest]>([
    [
      'a profile sends what changes, by name',
      (c) => c.userService.updateProfile({ profileAccessStrategy: 'ALL' }),
      { updateUserRequest: { profileAccessStrategy: 0, name: undefined } },
    ],
    [
      'profiles are asked for once',
      (c) => c.userService.queryUserProfiles({ userIds: ['7', '7', '3'] }),
      { queryUserProfilesRequest: { userIds: ['7', '3'] } },
    ],
    ['friends are not blocked', (c) => c.userService.queryFriends(), { queryRelationshipsRequest: { blocked: false } }],
    [
      'a group may lose its name',
      (c) => c.groupService.updateGroup({ groupId: '1', name: '', intro: 'x' }),
      { updateGroupRequest: { groupId: '1', name: '', intro: 'x', quitAfterTransfer: undefined } },
    ],
    [
      'unmuting is muting until long ago',
      (c) => c.groupService.unmuteGroupMember({ groupId: '1', memberId: '7' }),
      { updateGroupMemberRequest: { groupId: '1', memberId: '7', muteEndDate: '0' } },
    ],
    [
      'a role has a name',
      (c) => c.groupService.addGroupMembers({ groupId: '1', userIds: ['7'], role: 'MANAGER' }),
      { createGroupMembersRequest: { groupId: '1', userIds: ['7'], role: 1 } },
    ],
    [
      'one joins oneself',
      (c) => c.groupService.joinGroup({ groupId: '1' }),
      { createGroupMembersRequest: { groupId: '1', userIds: ['42'] } },
    ],
    [
      'answers stand once',
      (c) =>
        c.groupService.addGroupJoinQuestions({
          groupId: '1',
          questions: [{ question: 'q', answers: ['a', 'a', 'b'], score: 0 }],
        }),
      {
        createGroupJoinQuestionsRequest: {
          groupId: '1',
          questions: [{ question: 'q', answers: ['a', 'b'], score: 0 }],
        },
      },
    ],
    [
      'read until now',
      (c) => c.conversationService.updateGroupConversationReadDate({ groupId: '1' }),
      { updateConversationRequest: { groupId: '1', readDate: '1000000' } },
    ],
    [
      'typing',
      (c) => c.conversationService.updateGroupConversationTypingStatus({ groupId: '1' }),
      { updateTypingStatusRequest: { toId: '1', isGroupMessage: true } },
    ],
  ])('%s', async (_, call, request) => expect((await ask(call)).request).toMatchObject(request))

  it('answers without a request when there is nothing to ask', async () => {
    const { userService, groupService, conversationService } = client
    const answers = await Promise.all([
      userService.updateProfile({}),
      userService.updateRelationship({ relatedUserId: '7' }),
      userService.queryOnlineStatusesRequest({ userIds: [] }),
      groupService.updateGroup({ groupId: '1', quitAfterTransfer: true }),
      groupService.deleteGroupJoinQuestions({ groupId: '', questionIds: [] }),
      groupService.queryGroups({ groupIds: [] }),
      conversationService.queryPrivateConversations({ targetIds: [] }),
    ])
    expect(answers.map(({ code, data }) => [code, data])).toEqual(
      [null, null, [], null, null, [], []].map((data) => [1000, data]),
    )
    expect(socket.sent).toEqual([])
  })

  it.each<[(c: PelkoClient) => Promise<unknown>, string]>([
    [(c) => c.userService.updateProfile({ profileAccessStrategy: 'NOBODY' }), '"profileAccessStrategy" must'],
    [(c) => c.userService.createRelationship({ userId: '7' } as never), '"isBlocked" must'],
    [(c) => c.userService.sendFriendRequest({ recipientId: '7', content: '' }), '"content" must'],
    [(c) => c.userService.replyFriendRequest({ requestId: '7', responseAction: 'MAYBE' }), '"reponseAction" must'],
    [(c) => c.userService.disconnectOnlineDevices({ deviceTypes: [undefined as never] }), 'illegal DeviceType'],
    [(c) => c.groupService.unmuteGroup({} as never), '"groupId" must'],
    [(c) => c.groupService.addGroupMembers({ groupId: '1', userIds: [], role: 'BOSS' }), '"role" must'],
    [(c) => c.groupService.queryInvitations({} as never), '"areSentByMe" must'],
    [
      (c) => c.groupService.answerGroupQuestions({ questionIdToAnswer: {} }),
      '"questionIdToAnswer" must not be null or empty',
    ],
  ])('refuses %s with %s', async (call, reason) => {
    await expect(call(client)).rejects.toMatchObject({ code: 103, reason: expect.stringContaining(reason) })
    expect(socket.sent).toEqual([])
  })

  it('reads lists, dates and new ids', async () => {
    const { result } = await ask((c) => c.conversationService.queryGroupConversations({ groupIds: ['1'] }), {
      conversations: { groupConversations: [{ groupId: '1', memberIdToReadDate: { 7: '900' } }] },
    })
    expect(result).toMatchObject({ data: [{ groupId: '1', memberIdAndReadDate: { 7: new Date(900) } }] })
    const group = await ask((c) => c.userService.createRelationshipGroup({ name: 'x' }), { long: '3' })
    expect(group.result).toMatchObject({ data: 3 })
    const none = await ask((c) => c.userService.queryRelatedUserIds(), { longsWithVersion: { longs: [] } })
    expect(none.result).toMatchObject({ data: undefined })
    await expect(ask((c) => c.groupService.createGroup({ name: 'x' }))).rejects.toMatchObject({ code: 200 })
  })

  it('keeps a new password where the login was to keep it', async () => {
    await ask((c) => c.userService.updatePassword({ password: 'new' }))
    expect(client.userService.userInfo.password).toBe('new')
  })
})
