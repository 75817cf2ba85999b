/*
 * Stores, fetches, deletes and shares files in two stages: the gateway supplies addresses and form
 * fields, and the storage server takes or returns the bytes over HTTP. An upload asks the gateway
 * for its information, takes the address and id out of that map, and posts what remains as form
 * fields along with the file. A download either asks the gateway for the address or builds it from
 * serverUrl, then gets the bytes. The information map is used up on the way, so each transfer
 * needs a fresh one. Deleting, sharing and listing involve the gateway alone.
 */
import { httpFetch, type FetchAnswer } from '@/host/frame/kit'
import type { PelkoDriver } from '../driver/PelkoDriver'
import { StorageResourceType } from '../enums'
import { Response } from '../Response'
import { ResponseError } from '../ResponseError'
import { ResponseStatusCode } from '../ResponseStatusCode'
import { uniqueArray } from '../util/CollectionUtil'
import { getDateTimeStr } from '../util/DataParser'
import { toMap, transform } from '../util/NotificationUtil'
import { isFalsy } from '../util/Validator'
import { GatewayService, type Id, type TextMap } from './GatewayService'

const DEFAULT_SERVER_URL = 'http://127.0.0.1:9000'

interface Extra {
  /** for the gateway, which alone knows what it means */
  extra?: TextMap
}
interface FileInfo extends Extra {
  name?: string
  mediaType?: string
}
interface UrlKey {
  /** under which the gateway tells the address, "url" when absent */
  urlKeyName?: string
}
interface Upload extends FileInfo, UrlKey {
  data: Uint8Array<ArrayBuffer> | ArrayBuffer
}
/**
 * The type allows both or neither, so checkAttachment enforces the rule at run time.
 */
interface Attachment {
  /** exactly one of the two */
  attachmentIdNum?: Id
  attachmentIdStr?: string
}
interface CreationPeriod {
  creationDateStart?: Date
  creationDateEnd?: Date
}

export interface StorageUpdateResult {
  /** to which the file went */
  uri: string
  /** what the storage server said */
  data: string
  /**
   * One of the two ids is null and the other set, depending on whether the id consists of digits
   * alone.
   */
  resourceIdNum: Id | null
  resourceIdStr: string | null
}
export interface StorageResource {
  uri: string
  data: Uint8Array
}

const { USER_PROFILE_PICTURE, GROUP_PROFILE_PICTURE, MESSAGE_ATTACHMENT } = StorageResourceType

/**
 * Declared as never returning, so a catch handler that calls it adds nothing to the type of the
 * awaited value.
 */
const fail = (code: number, reason: string, cause?: unknown): never => {
  throw ResponseError.from({ code, reason, cause })
}

/** Text that belongs in one place of an address stays there: "../" of an id must not lead to another file. */
function pathOf(id: Id | undefined): string {
  if (isFalsy(id)) return ResponseError.illegalParam('The resource ID must not be empty')
  // Slashes in an id are kept as path separators, so each part is checked and encoded by itself.
  const segments = String(id).split('/')
  // Encoding leaves dots as they are, so these segments have to be refused here.
  if (segments.some((segment) => segment === '.' || segment === '..')) {
    return ResponseError.illegalParam('The resource ID must not contain relative segments')
  }
  // "a b/c?" becomes "a%20b/c%3F": the question mark can't start a query, and a percent sign in an
  // id is encoded too.
  return segments.map(encodeURIComponent).join('/')
}

function checkAttachment({ attachmentIdNum, attachmentIdStr }: Attachment): void {
  // Equal results mean that both ids are missing or both are given. The test is against null and
  // undefined, so a numeric id of 0 counts as given.
  if ((attachmentIdNum == null) === (attachmentIdStr == null)) {
    ResponseError.illegalParam('One and only one attachment ID must be specified')
  }
}

/** Ids of digits alone are numbers; one beyond 2^53 keeps its digits as text. */
function toResourceId(id: string): Pick<StorageUpdateResult, 'resourceIdNum' | 'resourceIdStr'> {
  // An id such as "a42" isn't all digits and goes out as resourceIdStr.
  if (!/^\d+$/.test(id)) return { resourceIdNum: null, resourceIdStr: id }
  // "42" becomes the number 42, while "9007199254740993" stays a string, because a number would
  // round it to another id.
  return { resourceIdNum: Number.isSafeInteger(Number(id)) ? Number(id) : id, resourceIdStr: null }
}

/** Pictures of users and groups, and what messages carry: the gateway says where, the storage server has the bytes. */
export class StorageService extends GatewayService {
  static readonly _RESOURCE_ID_KEY_NAME = 'id'
  static readonly _DEFAULT_URL_KEY_NAME = 'url'
  /**
   * Built from the enum's reverse lookup, from value to name: USER_PROFILE_PICTURE gives
   * "user-profile-picture". These names are part of the download addresses built here, so renaming
   * an enum member changes where files are looked for.
   */
  static readonly _RESOURCE_TYPE_TO_BUCKET_NAME: Record<number, string> = Object.fromEntries(
    [USER_PROFILE_PICTURE, GROUP_PROFILE_PICTURE, MESSAGE_ATTACHMENT].map((type) => [
      type,
      StorageResourceType[type].toLowerCase().replaceAll('_', '-'),
    ]),
  )

  /**
   * Read whenever an address is built, so a new value applies to later downloads. A slash is added
   * after it, so it should not end in one. Uploads don't use it.
   */
  serverUrl: string

  constructor(driver: PelkoDriver, serverUrl?: string | null) {
    super(driver)
    this.serverUrl = serverUrl ?? DEFAULT_SERVER_URL
  }

  static _getBucketName(type: StorageResourceType): string {
    return StorageService._RESOURCE_TYPE_TO_BUCKET_NAME[type] ?? ''
  }

  // --- pictures of users

  async uploadUserProfilePicture(upload: Upload): Promise<Response<StorageUpdateResult>> {
    // Checked before the gateway is asked, so empty data costs no request.
    checkData(upload, 'user profile picture')
    const { data: info } = await this.queryUserProfilePictureUploadInfo(upload)
    // No id of its own is passed on, so the gateway's information must contain one or the upload
    // fails.
    return this._upload(upload, info)
  }

  deleteUserProfilePicture({ extra }: Extra = {}): Promise<Response<null>> {
    return this._deleteResource(USER_PROFILE_PICTURE, { extra })
  }

  queryUserProfilePictureUploadInfo(file: FileInfo = {}): Promise<Response<TextMap>> {
    return this._queryResourceUploadInfo(USER_PROFILE_PICTURE, file)
  }

  /**
   * With fetch the gateway is asked, which may sign or vary the address; otherwise it is put
   * together locally without a request, and extra is not used.
   */
  async queryUserProfilePictureDownloadInfo(args: Extra & UrlKey & { userId: Id; fetch?: boolean }) {
    return args.fetch
      ? this._queryResourceDownloadInfo(USER_PROFILE_PICTURE, { idNum: args.userId, extra: args.extra })
      : this.localDownloadInfo(USER_PROFILE_PICTURE, args.userId, args)
  }

  async queryUserProfilePicture(args: Extra & UrlKey & { userId: Id; fetchDownloadInfo?: boolean }) {
    // The flag changes its name on the way: fetchDownloadInfo here is fetch there. Passing args on
    // to both steps makes them agree on urlKeyName.
    const info = await this.queryUserProfilePictureDownloadInfo({ ...args, fetch: args.fetchDownloadInfo })
    return this._queryResource(info.data, args)
  }

  // --- pictures of groups

  async uploadGroupProfilePicture(upload: Upload & { groupId: Id }): Promise<Response<StorageUpdateResult>> {
    checkData(upload, 'group profile picture')
    const { data: info } = await this.queryGroupProfilePictureUploadInfo(upload)
    // The group's id serves as the resource id when the gateway's information has none.
    return this._upload(upload, info, String(upload.groupId))
  }

  deleteGroupProfilePicture({ groupId, extra }: Extra & { groupId: Id }): Promise<Response<null>> {
    return this._deleteResource(GROUP_PROFILE_PICTURE, { idNum: groupId, extra })
  }

  queryGroupProfilePictureUploadInfo({ groupId, ...file }: FileInfo & { groupId: Id }): Promise<Response<TextMap>> {
    return this._queryResourceUploadInfo(GROUP_PROFILE_PICTURE, file, groupId)
  }

  async queryGroupProfilePictureDownloadInfo(args: Extra & UrlKey & { groupId: Id; fetch?: boolean }) {
    return args.fetch
      ? this._queryResourceDownloadInfo(GROUP_PROFILE_PICTURE, { idNum: args.groupId, extra: args.extra })
      : this.localDownloadInfo(GROUP_PROFILE_PICTURE, args.groupId, args)
  }

  async queryGroupProfilePicture(args: Extra & UrlKey & { groupId: Id; fetchDownloadInfo?: boolean }) {
    const info = await this.queryGroupProfilePictureDownloadInfo({ ...args, fetch: args.fetchDownloadInfo })
    return this._queryResource(info.data, args)
  }

  // --- what messages carry

  uploadMessageAttachment(upload: Upload): Promise<Response<StorageUpdateResult>> {
    return this._uploadMessageAttachment(upload)
  }

  uploadMessageAttachmentInPrivateConversation(upload: Upload & { userId: Id }) {
    return this._uploadMessageAttachment(upload)
  }

  uploadMessageAttachmentInGroupConversation(upload: Upload & { groupId: Id }) {
    return this._uploadMessageAttachment(upload)
  }

  queryMessageAttachmentUploadInfo(file: FileInfo = {}): Promise<Response<TextMap>> {
    return this._queryResourceUploadInfo(MESSAGE_ATTACHMENT, file)
  }

  queryMessageAttachmentUploadInfoInPrivateConversation({ userId, ...file }: FileInfo & { userId: Id }) {
    return this._queryResourceUploadInfo(MESSAGE_ATTACHMENT, file, userId)
  }

  /** Groups have the negative ids. */
  queryMessageAttachmentUploadInfoInGroupConversation({ groupId, ...file }: FileInfo & { groupId: Id }) {
    // The sign lets one idNum field serve both kinds of conversation: group 7 is sent as "-7",
    // user 7 as 7. Building it as text also keeps long ids exact.
    return this._queryResourceUploadInfo(MESSAGE_ATTACHMENT, file, `-${groupId}`)
  }

  async deleteMessageAttachment(args: Attachment & Extra): Promise<Response<null>> {
    checkAttachment(args)
    const { attachmentIdNum: idNum, attachmentIdStr: idStr, extra } = args
    return this._deleteResource(MESSAGE_ATTACHMENT, { idNum, idStr, extra })
  }

  /**
   * The four sharing methods differ only in the key under which they send the other party's id;
   * the key tells the gateway whether to share or unshare, and with whom.
   */
  shareMessageAttachmentWithUser({ userId, ...attachment }: Attachment & { userId: Id }): Promise<Response<null>> {
    return this.changeSharing(attachment, { userIdToShareWith: userId })
  }

  shareMessageAttachmentWithGroup({ groupId, ...attachment }: Attachment & { groupId: Id }): Promise<Response<null>> {
    return this.changeSharing(attachment, { groupIdToShareWith: groupId })
  }

  unshareMessageAttachmentWithUser({ userId, ...attachment }: Attachment & { userId: Id }): Promise<Response<null>> {
    return this.changeSharing(attachment, { userIdToUnshareWith: userId })
  }

  unshareMessageAttachmentWithGroup({ groupId, ...attachment }: Attachment & { groupId: Id }): Promise<Response<null>> {
    return this.changeSharing(attachment, { groupIdToUnshareWith: groupId })
  }

  async queryMessageAttachmentDownloadInfo(args: Attachment & Extra & UrlKey & { fetch?: boolean }) {
    checkAttachment(args)
    const { attachmentIdNum: idNum, attachmentIdStr: idStr, extra } = args
    // Unlike the pictures, an attachment may have a text id, so whichever of the two is set goes
    // into the local address.
    return args.fetch
      ? this._queryResourceDownloadInfo(MESSAGE_ATTACHMENT, { idNum, idStr, extra })
      : this.localDownloadInfo(MESSAGE_ATTACHMENT, idNum ?? idStr, args)
  }

  async queryMessageAttachment(args: Attachment & Extra & UrlKey & { fetchDownloadInfo?: boolean }) {
    const info = await this.queryMessageAttachmentDownloadInfo({ ...args, fetch: args.fetchDownloadInfo })
    return this._queryResource(info.data, args)
  }

  queryMessageAttachmentInfosUploadedByMe(period: CreationPeriod = {}) {
    // The empty filter leaves both id lists empty in the request.
    return this.queryInfos({}, period)
  }

  queryMessageAttachmentInfosInPrivateConversations(args: CreationPeriod & { userIds: Id[]; areSharedByMe?: boolean }) {
    // Repeated ids are dropped before the request. The same args object also supplies the creation
    // period.
    return this.queryInfos({ userIds: uniqueArray(args.userIds), areSharedByMe: args.areSharedByMe }, args)
  }

  queryMessageAttachmentInfosInGroupConversations(args: CreationPeriod & { groupIds: Id[]; userIds?: Id[] }) {
    return this.queryInfos({ groupIds: uniqueArray(args.groupIds), userIds: uniqueArray(args.userIds ?? []) }, args)
  }

  // --- the steps of all three

  async _uploadMessageAttachment({
    userId,
    groupId,
    ...upload
  }: Upload & { userId?: Id; groupId?: Id }): Promise<Response<StorageUpdateResult>> {
    checkData(upload, 'message attachment')
    // The public methods pass at most one of the ids by their types; this catches untyped callers
    // before the gateway is asked.
    if (userId != null && groupId != null) {
      return ResponseError.illegalParam('The user ID and the group ID must not both be non-null')
    }
    // The conversation decides which information is requested: user first, then group, then
    // neither. The transfer that follows is the same for each.
    const { data: info } =
      userId != null
        ? await this.queryMessageAttachmentUploadInfoInPrivateConversation({ ...upload, userId })
        : groupId != null
          ? await this.queryMessageAttachmentUploadInfoInGroupConversation({ ...upload, groupId })
          : await this.queryMessageAttachmentUploadInfo(upload)
    return this._upload(upload, info)
  }

  /** The information's remaining pairs are fields of the form; the file comes last, as storage servers ask for it. */
  async _upload(upload: Upload, info: TextMap, ownId?: string): Promise<Response<StorageUpdateResult>> {
    // Repeated here because the method can also be called directly, with information obtained
    // elsewhere.
    checkData(upload, 'resource')
    // Address and id must be taken out before the loop below, or they would be posted as form
    // fields under their own names.
    const uri = this._getAndRemoveResourceUrl(info, upload.urlKeyName)
    const id = this._getAndRemoveResourceId(info, ownId)
    const { data, name, mediaType } = upload
    const form = new FormData()
    for (const [field, value] of Object.entries(info)) form.set(field, value)
    // Set after the loop, so it replaces a "key" that the information may contain. The same goes
    // for Content-Type, which is replaced only when a media type is given.
    form.set('key', id)
    if (mediaType) form.set('Content-Type', mediaType)
    // An absent or empty name falls back to the resource id as the file name.
    form.set('file', new Blob([data], { type: mediaType }), name || id)

    // A request that fails outright becomes HTTP_ERROR with its cause; one that is answered with a
    // bad status is dealt with separately below.
    const answer = await httpFetch(uri, { method: 'POST', body: form }).catch((cause: unknown) =>
      fail(
        ResponseStatusCode.HTTP_ERROR,
        'Caught an error while sending an HTTP POST request to update the resource',
        cause,
      ),
    )
    // Comes before the body is read, so an error page is never returned as a result.
    assertSuccess(answer, 'update')
    const text = await answer
      .text()
      .catch((cause: unknown) =>
        fail(ResponseStatusCode.INVALID_RESPONSE, 'Failed to get the response body as a string', cause),
      )
    // The id reported is the one posted as "key", not something read from the server's answer.
    return Response.value({ uri, data: text, ...toResourceId(id) })
  }

  /**
   * Removes the address from info as it reads it, so the same map can't be used for a second
   * download. Other pairs in the map are ignored.
   */
  async _queryResource(info: TextMap, { urlKeyName }: UrlKey = {}): Promise<Response<StorageResource>> {
    const uri = this._getAndRemoveResourceUrl(info, urlKeyName)
    const answer = await httpFetch(uri, { method: 'GET' }).catch((cause: unknown) =>
      fail(
        ResponseStatusCode.HTTP_ERROR,
        'Caught an error while sending an HTTP GET request to retrieve the resource',
        cause,
      ),
    )
    assertSuccess(answer, 'retrieve')
    const data = await answer
      .bytes()
      .catch((cause: unknown) =>
        fail(ResponseStatusCode.INVALID_RESPONSE, 'Failed to get the response body as an array buffer', cause),
      )
    return Response.value({ uri, data })
  }

  _queryResourceUploadInfo(type: StorageResourceType, file: FileInfo, idNum?: Id): Promise<Response<TextMap>> {
    // Picks out just these fields: callers hand over whole uploads, and the bytes must not travel
    // to the gateway.
    const { name, mediaType, extra = {} } = file
    return this.ask({ queryResourceUploadInfoRequest: { type, idNum, name, mediaType, extra } }, readPairs)
  }

  _queryResourceDownloadInfo(
    type: StorageResourceType,
    { extra = {}, ...id }: Extra & { idNum?: Id; idStr?: string },
  ): Promise<Response<TextMap>> {
    // Whatever id fields the caller gave are spread into the request; an absent extra is sent as
    // an empty map.
    return this.ask({ queryResourceDownloadInfoRequest: { type, ...id, extra } }, readPairs)
  }

  _deleteResource(
    type: StorageResourceType,
    { extra = {}, ...id }: Extra & { idNum?: Id; idStr?: string },
  ): Promise<Response<null>> {
    return this.ask({ deleteResourceRequest: { type, ...id, extra } })
  }

  /**
   * The default applies when urlKeyName is undefined, so callers can pass the option on unchecked.
   */
  _getAndRemoveResourceUrl(info: TextMap, key = StorageService._DEFAULT_URL_KEY_NAME): string {
    return take(info, key) ?? missing(info, 'URL', key)
  }

  _getAndRemoveResourceId(info: TextMap, otherwise?: string): string {
    const key = StorageService._RESOURCE_ID_KEY_NAME
    // The gateway's id takes precedence over the caller's; the error arises only when both are
    // missing.
    return take(info, key) ?? otherwise ?? missing(info, 'ID', key)
  }

  private localDownloadInfo(type: StorageResourceType, id: Id | undefined, { urlKeyName }: UrlKey): Response<TextMap> {
    const url = `${this.serverUrl}/${StorageService._getBucketName(type)}/${pathOf(id)}`
    // Stored under the key that the reader will later look for, so local and fetched information
    // can be used alike. Attachment 5 gets the server's address followed by
    // "/message-attachment/5".
    return Response.value({ [urlKeyName ?? StorageService._DEFAULT_URL_KEY_NAME]: url })
  }

  /**
   * Being async, it turns a failed check into a rejected promise instead of an exception at the
   * call.
   */
  private async changeSharing(attachment: Attachment, change: Record<string, Id>): Promise<Response<null>> {
    checkAttachment(attachment)
    return this.ask({ updateMessageAttachmentInfoRequest: { ...attachment, ...change } })
  }

  private async queryInfos(
    filter: { userIds?: Id[]; groupIds?: Id[]; areSharedByMe?: boolean },
    { creationDateStart, creationDateEnd }: CreationPeriod,
  ) {
    // The empty lists come before the filter, so a list in the filter replaces its default.
    return this.ask(
      {
        queryMessageAttachmentInfosRequest: {
          userIds: [],
          groupIds: [],
          ...filter,
          creationDateStart: getDateTimeStr(creationDateStart),
          creationDateEnd: getDateTimeStr(creationDateEnd),
        },
      },
      ({ storageResourceInfos }) => {
        // A missing field is an invalid answer, unlike a list that is present but has no entries.
        if (!storageResourceInfos) throw ResponseError.from({ code: ResponseStatusCode.INVALID_RESPONSE })
        return transform(storageResourceInfos.infos)
      },
    )
  }
}

function checkData({ data }: Upload, what: string): void {
  // Catches missing data as well as a length of 0; both accepted types have byteLength.
  if (!data?.byteLength) ResponseError.illegalParam(`The data of ${what} must not be empty`)
}

function assertSuccess({ ok, status }: FetchAnswer, deed: string): void {
  if (!ok) {
    fail(
      ResponseStatusCode.HTTP_NOT_SUCCESSFUL_RESPONSE,
      `Failed to ${deed} the resource because the HTTP response status code is: ${status}`,
    )
  }
}

const readPairs = ({ stringsWithVersion }: { stringsWithVersion?: { strings: string[] } }): TextMap => {
  // Without this field there are no pairs to read, so the answer is refused rather than taken as
  // an empty map.
  if (!stringsWithVersion) throw ResponseError.from({ code: ResponseStatusCode.INVALID_RESPONSE })
  return toMap(stringsWithVersion.strings)
}

/**
 * Changes the caller's map on purpose: what is left afterwards is what gets posted. An absent key
 * gives undefined, and deleting it does nothing.
 */
function take(info: TextMap, key: string): string | undefined {
  const value = info[key]
  delete info[key]
  return value
}

/**
 * The message lists the pairs that are left. When an upload lacks its id, the address has already
 * been removed and doesn't appear there.
 */
const missing = (info: TextMap, what: string, key: string) =>
  fail(
    ResponseStatusCode.DATA_NOT_FOUND,
    `Could not get the resource ${what} because the key "${key}" does not exist in the data: ${JSON.stringify(info)}`,
  )
