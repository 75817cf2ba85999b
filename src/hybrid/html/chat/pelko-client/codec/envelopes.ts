/*
 * Joins the messages of the other codec modules into the two envelopes that cross the connection:
 * requests on the way out, notifications on the way in. The request id ties them together, as the
 * gateway repeats it in its answer. What an envelope is about shows in which of its kind fields is
 * set, so callers look for the field that is present and not for a separate type mark. The
 * definitions stand in the order of their use: PelkoNotification takes in both other descriptions
 * while the module loads, so they must exist before it.
 */
import { int32, int64, kind, message, optional, plain, string } from './wire'
import type { RecordInput, RecordOf } from './wire'
import * as chat from './chat'
import * as group from './group'
import * as storage from './storage'
import * as user from './user'
import * as versions from './versions'

/** What the client sends: its id and one kind of request. */
export type PelkoRequest = RecordInput<typeof PelkoRequest>
/**
 * The numbers are what the gateway goes by, so a new request needs one of its own and an existing
 * one has to keep its own. A kind is written even if its message is empty, since its tag alone
 * tells what is asked: a logout with the id 1 is 08 01 22 00. Numbers up to 15 fit into a tag of
 * one byte, the higher ones here take two. The exported type is the input form, in which lists and
 * maps may be left out and are filled in when the request is written.
 */
export const PelkoRequest = message({
  requestId: optional(1, int64),
  createSessionRequest: kind(3, user.CreateSessionRequest),
  deleteSessionRequest: kind(4, user.DeleteSessionRequest),
  queryConversationsRequest: kind(5, chat.QueryConversationsRequest),
  updateConversationRequest: kind(6, chat.UpdateConversationRequest),
  updateTypingStatusRequest: kind(7, chat.UpdateTypingStatusRequest),
  createMessageRequest: kind(8, chat.CreateMessageRequest),
  queryMessagesRequest: kind(9, chat.QueryMessagesRequest),
  updateMessageRequest: kind(10, chat.UpdateMessageRequest),
  createGroupMembersRequest: kind(11, group.CreateGroupMembersRequest),
  deleteGroupMembersRequest: kind(12, group.DeleteGroupMembersRequest),
  queryGroupMembersRequest: kind(13, group.QueryGroupMembersRequest),
  updateGroupMemberRequest: kind(14, group.UpdateGroupMemberRequest),
  queryUserProfilesRequest: kind(100, user.QueryUserProfilesRequest),
  queryNearbyUsersRequest: kind(101, user.QueryNearbyUsersRequest),
  queryUserOnlineStatusesRequest: kind(102, user.QueryUserOnlineStatusesRequest),
  updateUserLocationRequest: kind(103, user.UpdateUserLocationRequest),
  updateUserOnlineStatusRequest: kind(104, user.UpdateUserOnlineStatusRequest),
  updateUserRequest: kind(105, user.UpdateUserRequest),
  createFriendRequestRequest: kind(200, user.CreateFriendRequestRequest),
  createRelationshipGroupRequest: kind(201, user.CreateRelationshipGroupRequest),
  createRelationshipRequest: kind(202, user.CreateRelationshipRequest),
  deleteRelationshipGroupRequest: kind(203, user.DeleteRelationshipGroupRequest),
  deleteRelationshipRequest: kind(204, user.DeleteRelationshipRequest),
  queryFriendRequestsRequest: kind(205, user.QueryFriendRequestsRequest),
  queryRelatedUserIdsRequest: kind(206, user.QueryRelatedUserIdsRequest),
  queryRelationshipGroupsRequest: kind(207, user.QueryRelationshipGroupsRequest),
  queryRelationshipsRequest: kind(208, user.QueryRelationshipsRequest),
  updateFriendRequestRequest: kind(209, user.UpdateFriendRequestRequest),
  updateRelationshipGroupRequest: kind(210, user.UpdateRelationshipGroupRequest),
  updateRelationshipRequest: kind(211, user.UpdateRelationshipRequest),
  createGroupRequest: kind(300, group.CreateGroupRequest),
  deleteGroupRequest: kind(301, group.DeleteGroupRequest),
  queryGroupsRequest: kind(302, group.QueryGroupsRequest),
  queryJoinedGroupIdsRequest: kind(303, group.QueryJoinedGroupIdsRequest),
  queryJoinedGroupInfosRequest: kind(304, group.QueryJoinedGroupInfosRequest),
  updateGroupRequest: kind(305, group.UpdateGroupRequest),
  createGroupBlockedUserRequest: kind(400, group.CreateGroupBlockedUserRequest),
  deleteGroupBlockedUserRequest: kind(401, group.DeleteGroupBlockedUserRequest),
  queryGroupBlockedUserIdsRequest: kind(402, group.QueryGroupBlockedUserIdsRequest),
  queryGroupBlockedUserInfosRequest: kind(403, group.QueryGroupBlockedUserInfosRequest),
  checkGroupJoinQuestionsAnswersRequest: kind(500, group.CheckGroupJoinQuestionsAnswersRequest),
  createGroupInvitationRequest: kind(501, group.CreateGroupInvitationRequest),
  createGroupJoinRequestRequest: kind(502, group.CreateGroupJoinRequestRequest),
  createGroupJoinQuestionsRequest: kind(503, group.CreateGroupJoinQuestionsRequest),
  deleteGroupInvitationRequest: kind(504, group.DeleteGroupInvitationRequest),
  deleteGroupJoinRequestRequest: kind(505, group.DeleteGroupJoinRequestRequest),
  deleteGroupJoinQuestionsRequest: kind(506, group.DeleteGroupJoinQuestionsRequest),
  queryGroupInvitationsRequest: kind(507, group.QueryGroupInvitationsRequest),
  queryGroupJoinRequestsRequest: kind(508, group.QueryGroupJoinRequestsRequest),
  queryGroupJoinQuestionsRequest: kind(509, group.QueryGroupJoinQuestionsRequest),
  updateGroupJoinQuestionRequest: kind(510, group.UpdateGroupJoinQuestionRequest),
  deleteResourceRequest: kind(1000, storage.DeleteResourceRequest),
  queryResourceDownloadInfoRequest: kind(1001, storage.QueryResourceDownloadInfoRequest),
  queryResourceUploadInfoRequest: kind(1002, storage.QueryResourceUploadInfoRequest),
  queryMessageAttachmentInfosRequest: kind(1003, storage.QueryMessageAttachmentInfosRequest),
  updateMessageAttachmentInfoRequest: kind(1004, storage.UpdateMessageAttachmentInfoRequest),
})

/** What an answer carries, one kind for each sort of request. */
export type PelkoNotificationData = RecordOf<typeof PelkoNotification_Data>
/**
 * The key that is set tells the caller what came back, for instance { long: '42' } for a new id,
 * which travels as 08 2A. Unlike in the request, bare values occur here beside messages. A
 * transform that reads a key the gateway did not send finds undefined and has to settle what that
 * means for its operation.
 */
export const PelkoNotification_Data = message({
  long: kind(1, int64),
  string: kind(2, string),
  longsWithVersion: kind(3, versions.LongsWithVersion),
  stringsWithVersion: kind(4, versions.StringsWithVersion),
  conversations: kind(5, chat.Conversations),
  messages: kind(6, chat.Messages),
  messagesWithTotalList: kind(7, chat.MessagesWithTotalList),
  userSession: kind(8, user.UserSession),
  userInfosWithVersion: kind(9, user.UserInfosWithVersion),
  userOnlineStatuses: kind(10, user.UserOnlineStatuses),
  userFriendRequestsWithVersion: kind(11, user.UserFriendRequestsWithVersion),
  userRelationshipGroupsWithVersion: kind(12, user.UserRelationshipGroupsWithVersion),
  userRelationshipsWithVersion: kind(13, user.UserRelationshipsWithVersion),
  nearbyUsers: kind(14, user.NearbyUsers),
  groupInvitationsWithVersion: kind(15, group.GroupInvitationsWithVersion),
  groupJoinQuestionAnswerResult: kind(16, group.GroupJoinQuestionsAnswerResult),
  groupJoinRequestsWithVersion: kind(17, group.GroupJoinRequestsWithVersion),
  groupJoinQuestionsWithVersion: kind(18, group.GroupJoinQuestionsWithVersion),
  groupMembersWithVersion: kind(19, group.GroupMembersWithVersion),
  groupsWithVersion: kind(20, group.GroupsWithVersion),
  storageResourceInfos: kind(50, storage.StorageResourceInfos),
})

/** What the gateway sends: the answer to a request, another user's request passed on, or the end of the session. */
export type PelkoNotification = RecordOf<typeof PelkoNotification>
/**
 * Most fields are optional because the uses differ in what they fill. An answer has the id of its
 * request and a code, with data or a reason as the case requires. A notification with
 * relayedRequest is no answer, even if its id equals that of a waiting request, because that id
 * was chosen by another client. The timestamp is plain and reads as '0' when it did not arrive.
 * The code and closeStatus are bare integers, so a value that the client has no name for, such as
 * a closeStatus of 99, is kept and not refused.
 */
export const PelkoNotification = message({
  timestamp: plain(1, int64),
  requestId: optional(4, int64),
  code: optional(5, int32),
  reason: optional(6, string),
  data: optional(7, PelkoNotification_Data),
  requesterId: optional(10, int64),
  closeStatus: optional(11, int32),
  relayedRequest: optional(12, PelkoRequest),
})
