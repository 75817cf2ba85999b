import { now } from '@/host/clock'
import { Response } from '../Response'
import { transformMapValToDate, transformOrEmpty } from '../util/NotificationUtil'
import { isFalsy } from '../util/Validator'
import { GatewayService, need, type Id } from './GatewayService'

const readDateOf = (date?: Date | null) => String(date?.getTime() ?? now())

/** What is known of conversations besides their messages: how far they were read, and who is typing. */
export class ConversationService extends GatewayService {
  async queryPrivateConversations({ targetIds }: { targetIds: Id[] }) {
    if (isFalsy(targetIds)) return Response.emptyList()
    return this.ask({ queryConversationsRequest: { targetIds, groupIds: [] } }, ({ conversations }) =>
      transformOrEmpty(conversations?.privateConversations),
    )
  }

  async queryGroupConversations({ groupIds }: { groupIds: Id[] }) {
    if (isFalsy(groupIds)) return Response.emptyList()
    return this.ask({ queryConversationsRequest: { targetIds: [], groupIds } }, ({ conversations }) =>
      (conversations?.groupConversations ?? []).map(({ groupId, memberIdToReadDate }) => ({
        groupId,
        memberIdAndReadDate: transformMapValToDate(memberIdToReadDate) ?? {},
      })),
    )
  }

  /** Read until now, unless another time is given. */
  async updatePrivateConversationReadDate(args: { targetId: Id; readDate?: Date | null }): Promise<Response<null>> {
    need(args, 'targetId')
    return this.ask({ updateConversationRequest: { targetId: args.targetId, readDate: readDateOf(args.readDate) } })
  }

  async updateGroupConversationReadDate(args: { groupId: Id; readDate?: Date | null }): Promise<Response<null>> {
    need(args, 'groupId')
    return this.ask({ updateConversationRequest: { groupId: args.groupId, readDate: readDateOf(args.readDate) } })
  }

  async updatePrivateConversationTypingStatus(args: { targetId: Id }): Promise<Response<null>> {
    need(args, 'targetId')
    return this.ask({ updateTypingStatusRequest: { toId: args.targetId, isGroupMessage: false } })
  }

  async updateGroupConversationTypingStatus(args: { groupId: Id }): Promise<Response<null>> {
    need(args, 'groupId')
    return this.ask({ updateTypingStatusRequest: { toId: args.groupId, isGroupMessage: true } })
  }
}
