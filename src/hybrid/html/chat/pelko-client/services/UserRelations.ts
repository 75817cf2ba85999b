import { ProfileAccessStrategy, ResponseAction } from '../enums'
import { browserPosition } from '@/host/frame/kit'
import { Response } from '../Response'
import { ResponseError } from '../ResponseError'
import { uniqueArray } from '../util/CollectionUtil'
import { getDateTimeStr } from '../util/DataParser'
import { getLongOrThrow, getLongsWithVersion, transform, transformOrEmpty } from '../util/NotificationUtil'
import { areAllFalsy, isFalsy } from '../util/Validator'
import { enumValue, GatewayService, need, type Id, type TextMap, type Versioned } from './GatewayService'

interface RelationshipFilter extends Versioned {
  groupIndexes?: number[]
}

/** Profiles, friends and blocked users, and where users are. */
export abstract class UserRelations extends GatewayService {
  /** The login keeps its password only when it was told to. */
  protected abstract keepPassword(password: string): void

  async updatePassword(args: { password: string }): Promise<Response<null>> {
    need(args, 'password')
    const response = await this.ask({ updateUserRequest: { password: args.password } })
    this.keepPassword(args.password)
    return response
  }

  async updateProfile(args: {
    name?: string
    intro?: string
    profilePicture?: string
    /** name or number */
    profileAccessStrategy?: string | number
  }): Promise<Response<null>> {
    const { name, intro, profilePicture, profileAccessStrategy: strategy } = args
    if ([name, intro, profilePicture, strategy].every((value) => value == null)) return Response.nullValue()
    const profileAccessStrategy = strategy == null ? undefined : enumValue(ProfileAccessStrategy, strategy)
    if (strategy != null && (profileAccessStrategy === undefined || strategy === 'UNRECOGNIZED')) {
      return ResponseError.notFalsy('profileAccessStrategy')
    }
    return this.ask({ updateUserRequest: { name, intro, profilePicture, profileAccessStrategy } })
  }

  async queryUserProfiles({ userIds, lastUpdatedDate }: { userIds: Id[] } & Versioned) {
    if (isFalsy(userIds)) return Response.emptyList()
    return this.ask(
      {
        queryUserProfilesRequest: { userIds: uniqueArray(userIds), lastUpdatedDate: getDateTimeStr(lastUpdatedDate) },
      },
      ({ userInfosWithVersion }) => transformOrEmpty(userInfosWithVersion?.userInfos),
    )
  }

  async queryNearbyUsers(args: {
    latitude: number
    longitude: number
    maxCount?: number
    maxDistance?: number
    withCoordinates?: boolean
    withDistance?: boolean
    withUserInfo?: boolean
  }) {
    need(args, 'latitude', 'longitude')
    return this.ask({ queryNearbyUsersRequest: args }, ({ nearbyUsers }) => transformOrEmpty(nearbyUsers?.nearbyUsers))
  }

  async queryOnlineStatusesRequest({ userIds }: { userIds: Id[] }) {
    if (isFalsy(userIds)) return Response.emptyList()
    return this.ask({ queryUserOnlineStatusesRequest: { userIds } }, ({ userOnlineStatuses }) =>
      transformOrEmpty(userOnlineStatuses?.statuses),
    )
  }

  async queryRelationships(args: RelationshipFilter & { relatedUserIds?: Id[]; isBlocked?: boolean }) {
    const { relatedUserIds = [], isBlocked: blocked, groupIndexes = [], lastUpdatedDate } = args
    return this.ask(
      {
        queryRelationshipsRequest: {
          userIds: relatedUserIds,
          blocked,
          groupIndexes,
          lastUpdatedDate: getDateTimeStr(lastUpdatedDate),
        },
      },
      (data) => transform(data.userRelationshipsWithVersion),
    )
  }

  queryFriends(filter: RelationshipFilter = {}) {
    return this.queryRelationships({ ...filter, isBlocked: false })
  }

  queryBlockedUsers(filter: RelationshipFilter = {}) {
    return this.queryRelationships({ ...filter, isBlocked: true })
  }

  async queryRelatedUserIds(args: RelationshipFilter & { isBlocked?: boolean } = {}) {
    const { isBlocked: blocked, groupIndexes = [], lastUpdatedDate } = args
    const filter = { blocked, groupIndexes, lastUpdatedDate: getDateTimeStr(lastUpdatedDate) }
    return this.ask({ queryRelatedUserIdsRequest: filter }, getLongsWithVersion)
  }

  async createRelationship(args: { userId: Id; isBlocked: boolean; groupIndex?: number }): Promise<Response<null>> {
    need(args, 'userId', 'isBlocked')
    const { userId, isBlocked: blocked, groupIndex } = args
    return this.ask({ createRelationshipRequest: { userId, blocked, groupIndex } })
  }

  createFriendRelationship(args: { userId: Id; groupIndex?: number }): Promise<Response<null>> {
    return this.createRelationship({ ...args, isBlocked: false })
  }

  createBlockedUserRelationship(args: { userId: Id; groupIndex?: number }): Promise<Response<null>> {
    return this.createRelationship({ ...args, isBlocked: true })
  }

  async deleteRelationship(args: {
    relatedUserId: Id
    deleteGroupIndex?: number
    targetGroupIndex?: number
  }): Promise<Response<null>> {
    need(args, 'relatedUserId')
    const { relatedUserId: userId, deleteGroupIndex: groupIndex, targetGroupIndex } = args
    return this.ask({ deleteRelationshipRequest: { userId, groupIndex, targetGroupIndex } })
  }

  async updateRelationship(args: {
    relatedUserId: Id
    isBlocked?: boolean
    groupIndex?: number
  }): Promise<Response<null>> {
    need(args, 'relatedUserId')
    const { relatedUserId: userId, isBlocked: blocked, groupIndex: newGroupIndex } = args
    if (areAllFalsy(blocked, newGroupIndex)) return Response.nullValue()
    return this.ask({ updateRelationshipRequest: { userId, blocked, newGroupIndex } })
  }

  async moveRelatedUserToGroup(args: { relatedUserId: Id; groupIndex: number }): Promise<Response<null>> {
    need(args, 'relatedUserId', 'groupIndex')
    return this.updateRelationship(args)
  }

  /** Answers the id of the new request. */
  async sendFriendRequest(args: { recipientId: Id; content: string }): Promise<Response<string>> {
    need(args, 'recipientId', 'content')
    return this.ask({ createFriendRequestRequest: args }, getLongOrThrow)
  }

  async replyFriendRequest(args: {
    requestId: Id
    /** name or number */
    responseAction: string | number
    reason?: string
  }): Promise<Response<null>> {
    need(args, 'requestId', 'responseAction')
    const { requestId, responseAction: action, reason } = args
    const responseAction = enumValue(ResponseAction, action)
    // callers know the refusal by this spelling
    if (responseAction === undefined || action === 'UNRECOGNIZED') return ResponseError.notFalsy('reponseAction')
    return this.ask({ updateFriendRequestRequest: { requestId, responseAction, reason } })
  }

  async queryFriendRequests({ areSentByMe = false, lastUpdatedDate }: { areSentByMe?: boolean } & Versioned) {
    return this.ask(
      { queryFriendRequestsRequest: { areSentByMe, lastUpdatedDate: getDateTimeStr(lastUpdatedDate) } },
      (data) => transform(data.userFriendRequestsWithVersion),
    )
  }

  /** Answers the index of the new group. */
  async createRelationshipGroup(args: { name: string }): Promise<Response<number>> {
    need(args, 'name')
    return this.ask({ createRelationshipGroupRequest: args }, (data) => Number(getLongOrThrow(data)))
  }

  async deleteRelationshipGroups(args: { groupIndex: number; targetGroupIndex?: number }): Promise<Response<null>> {
    need(args, 'groupIndex')
    return this.ask({ deleteRelationshipGroupRequest: args })
  }

  async updateRelationshipGroup(args: { groupIndex: number; newName: string }): Promise<Response<null>> {
    need(args, 'groupIndex', 'newName')
    return this.ask({ updateRelationshipGroupRequest: args })
  }

  async queryRelationshipGroups({ lastUpdatedDate }: Versioned = {}) {
    return this.ask({ queryRelationshipGroupsRequest: { lastUpdatedDate: getDateTimeStr(lastUpdatedDate) } }, (data) =>
      transform(data.userRelationshipGroupsWithVersion),
    )
  }

  async updateLocation(args: { latitude: number; longitude: number; details?: TextMap }): Promise<Response<null>> {
    need(args, 'latitude', 'longitude')
    const { latitude, longitude, details = {} } = args
    return this.ask({ updateUserLocationRequest: { latitude, longitude, details } })
  }

  static getUserLocationFromBrowser() {
    return browserPosition()
  }
}
