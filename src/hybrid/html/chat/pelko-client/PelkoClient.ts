/*
 * Extends the chat client with groups, conversations and storage, all on the one driver that the
 * parent class creates. The constructor first brings its two forms of arguments into one options
 * record, then settles whether a shared context is wanted, and only then builds the parent and the
 * further services.
 */
import { canShareWorker } from '@/host/frame/kit'
import { ChatClient, type ChatClientOptions } from './ChatClient'
import { ConversationService } from './services/ConversationService'
import { GroupService } from './services/GroupService'
import { StorageService } from './services/StorageService'
import { SharedContextService } from './shared/SharedContextService'

export interface PelkoClientOptions extends ChatClientOptions {
  storageServerUrl?: string
  /** Shares one connection among several pages. */
  useSharedContext?: boolean
}

/**
 * Runs while the arguments of super are evaluated, so a browser without support makes the
 * constructor throw before a driver exists.
 */
function openSharedContext(): SharedContextService {
  if (PelkoClient.isSharedContextSupported()) return new SharedContextService()
  throw new Error('Cannot use the shared context because the browser does not support SharedWorker')
}

/** A user's access to the messaging gateway, with everything that it offers. */
export class PelkoClient extends ChatClient {
  static readonly version = '0.10.0-SNAPSHOT'

  readonly groupService: GroupService
  readonly conversationService: ConversationService
  readonly storageService: StorageService

  /** Takes one record of options, or their values in the order in which they stand there. */
  constructor(
    first?: PelkoClientOptions | string,
    connectionTimeout?: number,
    requestTimeout?: number,
    minRequestInterval?: number,
    heartbeatInterval?: number,
    storageServerUrl?: string,
    useSharedContext?: boolean,
  ) {
    // No argument at all takes the second branch too: the record then holds undefined throughout,
    // which leaves the choice of defaults to the classes below.
    const options: PelkoClientOptions =
      typeof first === 'object'
        ? first
        : {
            wsUrl: first,
            connectionTimeout,
            requestTimeout,
            minRequestInterval,
            heartbeatInterval,
            storageServerUrl,
            useSharedContext,
          }
    super(options, options.useSharedContext ? openSharedContext() : undefined)
    // These need the driver and the user service, which exist only after super has returned.
    this.groupService = new GroupService(this.driver, this.userService)
    this.conversationService = new ConversationService(this.driver)
    this.storageService = new StorageService(this.driver, options.storageServerUrl)
  }

  static isSharedContextSupported(): boolean {
    return canShareWorker()
  }
}
