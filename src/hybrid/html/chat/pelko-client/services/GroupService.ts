import type { PelkoDriver } from '../driver/PelkoDriver'
import { GroupMemberRole } from '../enums'
import { Response } from '../Response'
import { ResponseError } from '../ResponseError'
import { ResponseStatusCode } from '../ResponseStatusCode'
import { uniqueArray } from '../util/CollectionUtil'
import { getDateTimeStr } from '../util/DataParser'
import { getLongOrThrow, getLongsWithVersion, transform } from '../util/NotificationUtil'
import { areAllFalsy, isFalsy } from '../util/Validator'
import { enumValue, GatewayService, need, type Id, type Versioned } from './GatewayService'
import type { UserService } from './UserService'

interface GroupChange {
  name?: string
  intro?: string
  announcement?: string
  minScore?: number
  typeId?: Id
  muteEndDate?: Date
}
interface MemberChange {
  name?: string
  /** name or number */
  role?: string | number
  muteEndDate?: Date
}
interface OfGroup {
  groupId: Id
}

const UNMUTED = new Date(0)

function roleValue(role: string | number | undefined): number | undefined {
  if (role == null) return undefined
  return enumValue(GroupMemberRole, role) ?? ResponseError.notFalsy('role')
}

/** Chat groups: their members, and the ways into them. */
export class GroupService extends GatewayService {
  constructor(
    driver: PelkoDriver,
    private readonly userService: UserService,
  ) {
    super(driver)
  }

  /** Answers the id of the new group. */
  async createGroup(args: GroupChange & { name: string }): Promise<Response<string>> {
    need(args, 'name')
    const { name, intro, announcement, minScore, typeId } = args
    const muteEndDate = getDateTimeStr(args.muteEndDate)
    return this.ask(
      { createGroupRequest: { name, intro, announcement, minScore, typeId, muteEndDate } },
      getLongOrThrow,
    )
  }

  async deleteGroup(args: OfGroup): Promise<Response<null>> {
    need(args, 'groupId')
    return this.ask({ deleteGroupRequest: { groupId: args.groupId } })
  }

  async updateGroup(
    args: OfGroup & GroupChange & { successorId?: Id; quitAfterTransfer?: boolean },
  ): Promise<Response<null>> {
    need(args, 'groupId')
    const { groupId, name, intro, announcement, minScore, typeId, muteEndDate, successorId, quitAfterTransfer } = args
    if (areAllFalsy(name, intro, announcement, minScore, typeId, muteEndDate, successorId)) return Response.nullValue()
    return this.ask({
      updateGroupRequest: {
        groupId,
        name,
        intro,
        announcement,
        minScore,
        typeId,
        successorId,
        quitAfterTransfer,
        muteEndDate: getDateTimeStr(muteEndDate),
      },
    })
  }

  async transferOwnership(args: OfGroup & { successorId: Id; quitAfterTransfer?: boolean }): Promise<Response<null>> {
    need(args, 'groupId', 'successorId')
    const { groupId, successorId, quitAfterTransfer = false } = args
    return this.updateGroup({ groupId, successorId, quitAfterTransfer })
  }

  async muteGroup(args: OfGroup & { muteEndDate: Date }): Promise<Response<null>> {
    need(args, 'groupId', 'muteEndDate')
    return this.updateGroup({ groupId: args.groupId, muteEndDate: args.muteEndDate })
  }

  unmuteGroup({ groupId }: OfGroup): Promise<Response<null>> {
    return this.muteGroup({ groupId, muteEndDate: UNMUTED })
  }

  async queryGroups({ groupIds, lastUpdatedDate }: { groupIds: Id[] } & Versioned) {
    if (isFalsy(groupIds)) return Response.emptyList()
    return this.ask(
      { queryGroupsRequest: { groupIds: uniqueArray(groupIds), lastUpdatedDate: getDateTimeStr(lastUpdatedDate) } },
      (data) => transform(data.groupsWithVersion?.groups),
    )
  }

  async queryJoinedGroupIds({ lastUpdatedDate }: Versioned = {}) {
    const request = { lastUpdatedDate: getDateTimeStr(lastUpdatedDate) }
    return this.ask({ queryJoinedGroupIdsRequest: request }, getLongsWithVersion)
  }

  async queryJoinedGroupInfos({ lastUpdatedDate }: Versioned = {}) {
    const request = { lastUpdatedDate: getDateTimeStr(lastUpdatedDate) }
    return this.ask({ queryJoinedGroupInfosRequest: request }, (data) => transform(data.groupsWithVersion))
  }

  /** Answers the ids of the new questions. Nothing is sent while one of them is incomplete. */
  async addGroupJoinQuestions(
    args: OfGroup & { questions: { question: string; answers: string[]; score: number }[] },
  ): Promise<Response<string[]>> {
    need(args, 'groupId')
    if (isFalsy(args.questions)) return Response.emptyList()
    const questions = args.questions.map((asked) => {
      need(asked, 'question')
      if (isFalsy(asked.answers)) ResponseError.notFalsy('answers', true)
      need(asked, 'score')
      return { question: asked.question, answers: uniqueArray(asked.answers), score: asked.score }
    })
    return this.ask(
      { createGroupJoinQuestionsRequest: { groupId: args.groupId, questions } },
      (data) => data.longsWithVersion?.longs ?? [],
    )
  }

  async deleteGroupJoinQuestions({ groupId, questionIds }: OfGroup & { questionIds: Id[] }): Promise<Response<null>> {
    if (isFalsy(questionIds)) return Response.nullValue()
    return this.ask({ deleteGroupJoinQuestionsRequest: { groupId, questionIds } })
  }

  async updateGroupJoinQuestion(args: {
    questionId: Id
    question?: string
    answers?: string[]
    score?: number
  }): Promise<Response<null>> {
    need(args, 'questionId')
    const { questionId, question, answers = [], score } = args
    if (areAllFalsy(question, answers, score)) return Response.nullValue()
    return this.ask({ updateGroupJoinQuestionRequest: { questionId, question, answers, score } })
  }

  async blockUser(args: OfGroup & { userId: Id }): Promise<Response<null>> {
    need(args, 'groupId', 'userId')
    return this.ask({ createGroupBlockedUserRequest: { groupId: args.groupId, userId: args.userId } })
  }

  async unblockUser(args: OfGroup & { userId: Id }): Promise<Response<null>> {
    need(args, 'groupId', 'userId')
    return this.ask({ deleteGroupBlockedUserRequest: { groupId: args.groupId, userId: args.userId } })
  }

  async queryBlockedUserIds(args: OfGroup & Versioned) {
    return this.ask({ queryGroupBlockedUserIdsRequest: versionOf(args) }, getLongsWithVersion)
  }

  async queryBlockedUserInfos(args: OfGroup & Versioned) {
    return this.ask({ queryGroupBlockedUserInfosRequest: versionOf(args) }, (data) =>
      transform(data.userInfosWithVersion),
    )
  }

  /** Answers the id of the new invitation. */
  async createInvitation(args: OfGroup & { inviteeId: Id; content: string }): Promise<Response<string>> {
    need(args, 'groupId', 'inviteeId', 'content')
    const { groupId, inviteeId, content } = args
    return this.ask({ createGroupInvitationRequest: { groupId, inviteeId, content } }, getLongOrThrow)
  }

  async deleteInvitation(args: { invitationId: Id }): Promise<Response<null>> {
    need(args, 'invitationId')
    return this.ask({ deleteGroupInvitationRequest: { invitationId: args.invitationId } })
  }

  async queryInvitationsByGroupId(args: OfGroup & Versioned) {
    return this.ask({ queryGroupInvitationsRequest: versionOf(args) }, (data) =>
      transform(data.groupInvitationsWithVersion),
    )
  }

  async queryInvitations(args: { areSentByMe: boolean } & Versioned) {
    need(args, 'areSentByMe')
    const { areSentByMe, lastUpdatedDate } = args
    return this.ask(
      { queryGroupInvitationsRequest: { areSentByMe, lastUpdatedDate: getDateTimeStr(lastUpdatedDate) } },
      (data) => transform(data.groupInvitationsWithVersion),
    )
  }

  /** Answers the id of the new request. */
  async createJoinRequest(args: OfGroup & { content: string }): Promise<Response<string>> {
    need(args, 'groupId', 'content')
    const { groupId, content } = args
    return this.ask({ createGroupJoinRequestRequest: { groupId, content } }, getLongOrThrow)
  }

  async deleteJoinRequest(args: { requestId: Id }): Promise<Response<null>> {
    need(args, 'requestId')
    return this.ask({ deleteGroupJoinRequestRequest: { requestId: args.requestId } })
  }

  async queryJoinRequests(args: OfGroup & Versioned) {
    return this.ask({ queryGroupJoinRequestsRequest: versionOf(args) }, (data) =>
      transform(data.groupJoinRequestsWithVersion),
    )
  }

  async querySentJoinRequests({ lastUpdatedDate }: Versioned = {}) {
    const request = { lastUpdatedDate: getDateTimeStr(lastUpdatedDate) }
    return this.ask({ queryGroupJoinRequestsRequest: request }, (data) => transform(data.groupJoinRequestsWithVersion))
  }

  async queryGroupJoinQuestions(args: OfGroup & Versioned & { withAnswers?: boolean }) {
    const request = { ...versionOf(args), withAnswers: args.withAnswers ?? false }
    return this.ask({ queryGroupJoinQuestionsRequest: request }, (data) =>
      transform(data.groupJoinQuestionsWithVersion),
    )
  }

  async answerGroupQuestions({ questionIdToAnswer }: { questionIdToAnswer: Record<string, string> }) {
    if (isFalsy(questionIdToAnswer) || !Object.keys(questionIdToAnswer).length) {
      return ResponseError.notFalsy('questionIdToAnswer', true)
    }
    return this.ask({ checkGroupJoinQuestionsAnswersRequest: { questionIdToAnswer } }, (data) => {
      const result = data.groupJoinQuestionAnswerResult
      if (!result) throw ResponseError.from({ code: ResponseStatusCode.INVALID_RESPONSE })
      return transform(result)
    })
  }

  async addGroupMembers(args: OfGroup & MemberChange & { userIds: Id[] }): Promise<Response<null>> {
    need(args, 'groupId')
    const role = roleValue(args.role)
    const { groupId, userIds, name } = args
    if (isFalsy(userIds)) return Response.nullValue()
    const muteEndDate = getDateTimeStr(args.muteEndDate)
    return this.ask({ createGroupMembersRequest: { groupId, userIds, name, role, muteEndDate } })
  }

  async joinGroup(args: OfGroup): Promise<Response<null>> {
    need(args, 'groupId')
    return this.addGroupMembers({ groupId: args.groupId, userIds: [this.ownUserId()] })
  }

  async quitGroup(args: OfGroup & { successorId?: Id; quitAfterTransfer?: boolean }): Promise<Response<null>> {
    need(args, 'groupId')
    const { groupId, successorId, quitAfterTransfer } = args
    const memberIds = [this.ownUserId()]
    return this.ask({ deleteGroupMembersRequest: { groupId, memberIds, successorId, quitAfterTransfer } })
  }

  async removeGroupMembers(args: OfGroup & { memberIds: Id[] }): Promise<Response<null>> {
    need(args, 'groupId')
    const { groupId, memberIds } = args
    if (isFalsy(memberIds)) return Response.nullValue()
    return this.ask({ deleteGroupMembersRequest: { groupId, memberIds } })
  }

  async updateGroupMemberInfo(args: OfGroup & MemberChange & { memberId: Id }): Promise<Response<null>> {
    need(args, 'groupId', 'memberId')
    const { groupId, memberId, name, muteEndDate } = args
    if (areAllFalsy(name, args.role, muteEndDate)) return Response.nullValue()
    const role = roleValue(args.role)
    return this.ask({
      updateGroupMemberRequest: { groupId, memberId, name, role, muteEndDate: getDateTimeStr(muteEndDate) },
    })
  }

  async muteGroupMember(args: OfGroup & { memberId: Id; muteEndDate: Date }): Promise<Response<null>> {
    need(args, 'groupId', 'memberId', 'muteEndDate')
    const { groupId, memberId, muteEndDate } = args
    return this.updateGroupMemberInfo({ groupId, memberId, muteEndDate })
  }

  unmuteGroupMember({ groupId, memberId }: OfGroup & { memberId: Id }): Promise<Response<null>> {
    return this.muteGroupMember({ groupId, memberId, muteEndDate: UNMUTED })
  }

  async queryGroupMembers(args: OfGroup & Versioned & { withStatus?: boolean }) {
    const request = { ...versionOf(args), memberIds: [], withStatus: args.withStatus ?? false }
    return this.ask({ queryGroupMembersRequest: request }, (data) => transform(data.groupMembersWithVersion))
  }

  async queryGroupMembersByMemberIds(args: OfGroup & { memberIds: Id[]; withStatus?: boolean }) {
    need(args, 'groupId')
    const { groupId, memberIds, withStatus = false } = args
    if (isFalsy(memberIds)) return ResponseError.notFalsy('memberIds', true)
    return this.ask({ queryGroupMembersRequest: { groupId, memberIds, withStatus } }, (data) =>
      transform(data.groupMembersWithVersion),
    )
  }

  /** Of the latest login; the driver refuses what is sent after its end. */
  private ownUserId(): Id {
    const { userId } = this.userService.userInfo
    if (isFalsy(userId) || userId === undefined) {
      throw ResponseError.from({ code: ResponseStatusCode.CLIENT_SESSION_HAS_BEEN_CLOSED })
    }
    return userId
  }
}

function versionOf(args: OfGroup & Versioned) {
  need(args, 'groupId')
  return { groupId: args.groupId, lastUpdatedDate: getDateTimeStr(args.lastUpdatedDate) }
}
