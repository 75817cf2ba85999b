/*
 * Describes sessions, users, their locations and online statuses, friend requests and
 * relationships as tables for the codec. Lists that carry a lastUpdatedDate pair with queries that
 * can send one. Required fields are checked when a record is encoded, also inside nested records,
 * and not when it is decoded, where missing ones become zero.
 */
import { bool, float, int32, int64, list, map, message, optional, packed, plain, string } from './wire'

/** Sessions, users and their relationships. */

export const UserInfo = message({
  id: optional(1, int64),
  name: optional(2, string),
  intro: optional(3, string),
  profilePicture: optional(4, string),
  profileAccessStrategy: optional(5, int32),
  registrationDate: optional(6, int64),
  lastUpdatedDate: optional(7, int64),
  active: optional(8, bool),
})

export const UserInfosWithVersion = message({
  userInfos: list(1, UserInfo),
  lastUpdatedDate: optional(2, int64),
})

/**
 * Coordinates travel in 32 bits, so they come back rounded: 0.1 decodes to 0.10000000149011612.
 * Don't compare them with the original for equality.
 */
export const UserLocation = message({
  latitude: plain(1, float),
  longitude: plain(2, float),
  timestamp: optional(3, int64),
  details: map(4, string, string),
})

/**
 * A distance of 0 is a value of its own, while undefined means that none arrived. Test for
 * undefined, not for truth.
 */
export const NearbyUser = message({
  userId: plain(1, int64),
  deviceType: optional(2, int32),
  info: optional(3, UserInfo),
  distance: optional(4, int32),
  location: optional(5, UserLocation),
})

export const NearbyUsers = message({ nearbyUsers: list(1, NearbyUser) })

export const UserFriendRequest = message({
  id: optional(1, int64),
  creationDate: optional(2, int64),
  content: optional(3, string),
  requestStatus: optional(4, int32),
  reason: optional(5, string),
  expirationDate: optional(6, int64),
  requesterId: optional(7, int64),
  recipientId: optional(8, int64),
})

export const UserFriendRequestsWithVersion = message({
  userFriendRequests: list(1, UserFriendRequest),
  lastUpdatedDate: optional(2, int64),
})

/**
 * A userStatus of 0 isn't written and decodes to 0 again, so a status that is missing looks the
 * same as status 0.
 */
export const UserOnlineStatus = message({
  userId: plain(1, int64),
  userStatus: plain(2, int32),
  usingDeviceTypes: packed(3, int32),
})

export const UserOnlineStatuses = message({ statuses: list(1, UserOnlineStatus) })

export const UserRelationshipGroup = message({
  index: plain(1, int32),
  name: plain(2, string),
})

export const UserRelationshipGroupsWithVersion = message({
  userRelationshipGroups: list(1, UserRelationshipGroup),
  lastUpdatedDate: optional(2, int64),
})

/**
 * groupIndex is a 64-bit field here and decodes to a text such as '3', whereas
 * UserRelationshipGroup.index is the number 3. Comparing the two takes a conversion.
 */
export const UserRelationship = message({
  ownerId: optional(1, int64),
  relatedUserId: optional(2, int64),
  blockDate: optional(3, int64),
  groupIndex: optional(4, int64),
  establishmentDate: optional(5, int64),
})

export const UserRelationshipsWithVersion = message({
  userRelationships: list(1, UserRelationship),
  lastUpdatedDate: optional(2, int64),
})

export const UserSession = message({
  sessionId: plain(1, string),
  serverId: plain(2, string),
})

/**
 * version, userId and deviceType have to be given, even when they are 0. A location may be left
 * out, but when there is one, its latitude and longitude are required as well.
 */
export const CreateSessionRequest = message({
  version: plain(1, int32),
  userId: plain(2, int64),
  password: optional(3, string),
  userStatus: optional(4, int32),
  deviceType: plain(5, int32),
  deviceDetails: map(6, string, string),
  location: optional(7, UserLocation),
})

/**
 * Encodes to no bytes at all. Decoding skips whatever fields arrive and returns an empty record.
 */
export const DeleteSessionRequest = message({})

/**
 * The coordinates are required, and one of exactly 0 passes the check without being written. The
 * flags are sent as false when given as false.
 */
export const QueryNearbyUsersRequest = message({
  latitude: plain(1, float),
  longitude: plain(2, float),
  maxCount: optional(3, int32),
  maxDistance: optional(4, int32),
  withCoordinates: optional(5, bool),
  withDistance: optional(6, bool),
  withUserInfo: optional(7, bool),
})

export const QueryUserOnlineStatusesRequest = message({ userIds: packed(1, int64) })

export const QueryUserProfilesRequest = message({
  userIds: packed(1, int64),
  lastUpdatedDate: optional(2, int64),
})

export const UpdateUserLocationRequest = message({
  latitude: plain(1, float),
  longitude: plain(2, float),
  details: map(3, string, string),
})

/**
 * deviceTypes is written even when empty, as 10, 0, and a single number given in it still travels
 * as a run: [1] becomes 10, 1, 1.
 */
export const UpdateUserOnlineStatusRequest = message({
  deviceTypes: packed(1, int32),
  userStatus: plain(2, int32),
})

export const UpdateUserRequest = message({
  password: optional(1, string),
  name: optional(2, string),
  intro: optional(3, string),
  profilePicture: optional(4, string),
  profileAccessStrategy: optional(5, int32),
})

export const CreateFriendRequestRequest = message({
  recipientId: plain(1, int64),
  content: plain(2, string),
})

/**
 * areSentByMe has to be given, yet false adds no bytes, because the receiver's zero is false too.
 * In the query for group invitations the field is optional and false is written.
 */
export const QueryFriendRequestsRequest = message({
  areSentByMe: plain(1, bool),
  lastUpdatedDate: optional(2, int64),
})

export const UpdateFriendRequestRequest = message({
  requestId: plain(1, int64),
  responseAction: plain(2, int32),
  reason: optional(3, string),
})

export const CreateRelationshipGroupRequest = message({ name: plain(1, string) })

/**
 * Group index 0 is a usable value in both fields: as groupIndex it is left out and read back as 0,
 * as targetGroupIndex it is written as 16, 0.
 */
export const DeleteRelationshipGroupRequest = message({
  groupIndex: plain(1, int32),
  targetGroupIndex: optional(2, int32),
})

export const QueryRelationshipGroupsRequest = message({ lastUpdatedDate: optional(1, int64) })

export const UpdateRelationshipGroupRequest = message({
  groupIndex: plain(1, int32),
  newName: plain(2, string),
})

export const CreateRelationshipRequest = message({
  userId: plain(1, int64),
  blocked: plain(2, bool),
  groupIndex: optional(3, int32),
})

export const DeleteRelationshipRequest = message({
  userId: plain(1, int64),
  groupIndex: optional(2, int32),
  targetGroupIndex: optional(3, int32),
})

/**
 * groupIndexes left out and groupIndexes of [] both become 18, 0, so a caller can't express a
 * difference between them.
 */
export const QueryRelatedUserIdsRequest = message({
  blocked: optional(1, bool),
  groupIndexes: packed(2, int32),
  lastUpdatedDate: optional(3, int64),
})

export const QueryRelationshipsRequest = message({
  userIds: packed(1, int64),
  blocked: optional(2, bool),
  groupIndexes: packed(3, int32),
  lastUpdatedDate: optional(4, int64),
})

/**
 * Only userId is required. A newGroupIndex of 0 is sent and differs from none, so use undefined,
 * not 0, to leave it out.
 */
export const UpdateRelationshipRequest = message({
  userId: plain(1, int64),
  blocked: optional(2, bool),
  newGroupIndex: optional(3, int32),
  deleteGroupIndex: optional(4, int32),
})
