/*
 * Describes groups, their members, blocked users, invitations, join requests and join questions as
 * tables of fields, from which message() builds an encoder and a decoder for each. Records go in
 * through encode or toBytes and come back out of decode. Only the field numbers and wire types
 * travel, so a name can change together with its callers, but a changed number breaks the exchange
 * with the other side. A nested table such as Group has to stand above the table that uses it,
 * because its value is read while the module loads.
 */
import { bool, int32, int64, list, map, message, optional, packed, plain, string } from './wire'

/** Groups, their members, and the ways into them. */

export const Group = message({
  id: optional(1, int64),
  typeId: optional(2, int64),
  creatorId: optional(3, int64),
  ownerId: optional(4, int64),
  name: optional(5, string),
  intro: optional(6, string),
  announcement: optional(7, string),
  creationDate: optional(8, int64),
  lastUpdatedDate: optional(9, int64),
  muteEndDate: optional(10, int64),
  active: optional(11, bool),
})

/**
 * The groups are pushed in the order of their arrival. When none arrives, groups is an empty
 * array, whereas lastUpdatedDate is undefined.
 */
export const GroupsWithVersion = message({
  groups: list(1, Group),
  lastUpdatedDate: optional(2, int64),
})

/**
 * Leaving out name throws while encoding, but an empty name passes and adds no bytes. The optional
 * fields travel at zero too, so a minScore of 0 differs from no minScore.
 */
export const CreateGroupRequest = message({
  name: plain(1, string),
  intro: optional(2, string),
  announcement: optional(3, string),
  minScore: optional(4, int32),
  typeId: optional(5, int64),
  muteEndDate: optional(6, int64),
})

export const DeleteGroupRequest = message({ groupId: plain(1, int64) })

/**
 * packed writes groupIds even when it is empty or left out: tag (1 << 3) | 2 = 10 and length 0.
 * The receiver can't tell an empty list from none.
 */
export const QueryGroupsRequest = message({
  groupIds: packed(1, int64),
  lastUpdatedDate: optional(2, int64),
})

export const QueryJoinedGroupIdsRequest = message({ lastUpdatedDate: optional(1, int64) })

export const QueryJoinedGroupInfosRequest = message({ lastUpdatedDate: optional(1, int64) })

/**
 * Only groupId is required. Fields that are null or undefined stay off the wire, whereas '', 0 and
 * false are sent: a name of '' becomes tag 26 and length 0. Callers have to leave out what they
 * don't mean to send.
 */
export const UpdateGroupRequest = message({
  groupId: plain(1, int64),
  quitAfterTransfer: optional(2, bool),
  name: optional(3, string),
  intro: optional(4, string),
  announcement: optional(5, string),
  minScore: optional(6, int32),
  typeId: optional(7, int64),
  muteEndDate: optional(8, int64),
  successorId: optional(9, int64),
})

/**
 * usingDeviceTypes is an array even when nothing arrived for it. It is read both as one run under
 * tag 66 and as single numbers under tag 64.
 */
export const GroupMember = message({
  groupId: optional(1, int64),
  userId: optional(2, int64),
  name: optional(3, string),
  role: optional(4, int32),
  joinDate: optional(5, int64),
  muteEndDate: optional(6, int64),
  userStatus: optional(7, int32),
  usingDeviceTypes: packed(8, int32),
})

export const GroupMembersWithVersion = message({
  groupMembers: list(1, GroupMember),
  lastUpdatedDate: optional(2, int64),
})

/**
 * Ids may be texts or numbers, but those beyond 2^53 have to be texts, since a number has lost
 * digits before it gets here.
 */
export const CreateGroupMembersRequest = message({
  groupId: plain(1, int64),
  userIds: packed(2, int64),
  name: optional(3, string),
  role: optional(4, int32),
  muteEndDate: optional(5, int64),
})

export const DeleteGroupMembersRequest = message({
  groupId: plain(1, int64),
  memberIds: packed(2, int64),
  successorId: optional(3, int64),
  quitAfterTransfer: optional(4, bool),
})

export const QueryGroupMembersRequest = message({
  groupId: plain(1, int64),
  lastUpdatedDate: optional(2, int64),
  memberIds: packed(3, int64),
  withStatus: optional(4, bool),
})

/**
 * The check for a missing id covers null and undefined only. An id of 0 passes, is left off the
 * wire as a zero, and decodes to '0'.
 */
export const UpdateGroupMemberRequest = message({
  groupId: plain(1, int64),
  memberId: plain(2, int64),
  name: optional(3, string),
  role: optional(4, int32),
  muteEndDate: optional(5, int64),
})

export const CreateGroupBlockedUserRequest = message({
  groupId: plain(1, int64),
  userId: plain(2, int64),
})

export const DeleteGroupBlockedUserRequest = message({
  groupId: plain(1, int64),
  userId: plain(2, int64),
})

export const QueryGroupBlockedUserIdsRequest = message({
  groupId: plain(1, int64),
  lastUpdatedDate: optional(2, int64),
})

export const QueryGroupBlockedUserInfosRequest = message({
  groupId: plain(1, int64),
  lastUpdatedDate: optional(2, int64),
})

export const GroupInvitation = message({
  id: optional(1, int64),
  creationDate: optional(2, int64),
  content: optional(3, string),
  status: optional(4, int32),
  expirationDate: optional(5, int64),
  groupId: optional(6, int64),
  inviterId: optional(7, int64),
  inviteeId: optional(8, int64),
})

export const GroupInvitationsWithVersion = message({
  groupInvitations: list(1, GroupInvitation),
  lastUpdatedDate: optional(2, int64),
})

export const CreateGroupInvitationRequest = message({
  groupId: plain(1, int64),
  inviteeId: plain(2, int64),
  content: plain(3, string),
})

export const DeleteGroupInvitationRequest = message({ invitationId: plain(1, int64) })

/**
 * Unlike in CreateGroupInvitationRequest, groupId may be missing. An areSentByMe of false is
 * written as 16, 0 and so stays apart from no choice.
 */
export const QueryGroupInvitationsRequest = message({
  groupId: optional(1, int64),
  areSentByMe: optional(2, bool),
  lastUpdatedDate: optional(3, int64),
})

export const GroupJoinRequest = message({
  id: optional(1, int64),
  creationDate: optional(2, int64),
  content: optional(3, string),
  status: optional(4, int32),
  expirationDate: optional(5, int64),
  groupId: optional(6, int64),
  requesterId: optional(7, int64),
  responderId: optional(8, int64),
})

export const GroupJoinRequestsWithVersion = message({
  groupJoinRequests: list(1, GroupJoinRequest),
  lastUpdatedDate: optional(2, int64),
})

export const CreateGroupJoinRequestRequest = message({
  groupId: plain(1, int64),
  content: plain(2, string),
})

export const DeleteGroupJoinRequestRequest = message({ requestId: plain(1, int64) })

export const QueryGroupJoinRequestsRequest = message({
  groupId: optional(1, int64),
  lastUpdatedDate: optional(2, int64),
})

export const GroupJoinQuestion = message({
  id: optional(1, int64),
  groupId: optional(2, int64),
  question: optional(3, string),
  answers: list(4, string),
  score: optional(5, int32),
})

export const GroupJoinQuestionsWithVersion = message({
  groupJoinQuestions: list(1, GroupJoinQuestion),
  lastUpdatedDate: optional(2, int64),
})

/**
 * Zeros are left out and restored by decode: score 0, no questionIds and joined false make just
 * the bytes 18, 0.
 */
export const GroupJoinQuestionsAnswerResult = message({
  score: plain(1, int32),
  questionIds: packed(2, int64),
  joined: plain(3, bool),
})

/**
 * Each answer travels as a small nested message: { '5': 'a' } becomes 10, 5, 8, 5, 18, 1, 97. When
 * a question id arrives twice, the later answer replaces the earlier one.
 */
export const CheckGroupJoinQuestionsAnswersRequest = message({ questionIdToAnswer: map(1, int64, string) })

export const CreateGroupJoinQuestionsRequest = message({
  groupId: plain(1, int64),
  questions: list(2, GroupJoinQuestion),
})

export const DeleteGroupJoinQuestionsRequest = message({
  groupId: plain(1, int64),
  questionIds: packed(2, int64),
})

export const QueryGroupJoinQuestionsRequest = message({
  groupId: plain(1, int64),
  withAnswers: plain(2, bool),
  lastUpdatedDate: optional(3, int64),
})

/**
 * An empty list writes nothing, so answers of [] and no answers give the same bytes, unlike
 * question, where '' is sent.
 */
export const UpdateGroupJoinQuestionRequest = message({
  questionId: plain(1, int64),
  question: optional(2, string),
  answers: list(3, string),
  score: optional(4, int32),
})
