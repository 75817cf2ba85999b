/*
 * Describes stored resources, message attachments and the audio, video, image and file records as
 * tables for the codec. A resource can be named by number (idNum) or by text (idStr); both are
 * optional, and encoding doesn't check that one is there. The file records pair a description with
 * the data itself, and either can be missing.
 */
import { bool, bytes, int32, int64, list, map, message, optional, packed, plain, string } from './wire'

/** Stored resources, and the files that a message carries in its records. */

export const DeleteResourceRequest = message({
  type: plain(1, int32),
  idNum: optional(2, int64),
  idStr: optional(3, string),
  extra: map(4, string, string),
})

export const QueryResourceDownloadInfoRequest = message({
  type: plain(1, int32),
  idNum: optional(2, int64),
  idStr: optional(3, string),
  extra: map(4, string, string),
})

/**
 * Field 4 is name here but extra in the two requests above, and both have tag 34. Bytes written by
 * one table must not be read by the other.
 */
export const QueryResourceUploadInfoRequest = message({
  type: plain(1, int32),
  idNum: optional(2, int64),
  idStr: optional(3, string),
  name: optional(4, string),
  mediaType: optional(5, string),
  extra: map(6, string, string),
})

/**
 * With nothing given, the two packed lists still travel as 10, 0, 18, 0.
 */
export const QueryMessageAttachmentInfosRequest = message({
  userIds: packed(1, int64),
  groupIds: packed(2, int64),
  creationDateStart: optional(3, int64),
  creationDateEnd: optional(4, int64),
  inPrivateConversation: optional(5, bool),
  areSharedByMe: optional(6, bool),
})

export const UpdateMessageAttachmentInfoRequest = message({
  attachmentIdNum: optional(1, int64),
  attachmentIdStr: optional(2, string),
  userIdToShareWith: optional(3, int64),
  userIdToUnshareWith: optional(4, int64),
  groupIdToShareWith: optional(5, int64),
  groupIdToUnshareWith: optional(6, int64),
})

/**
 * uploaderId and creationDate decode to '0' when they didn't arrive, while a missing idNum is
 * undefined.
 */
export const StorageResourceInfo = message({
  idNum: optional(1, int64),
  idStr: optional(2, string),
  name: optional(3, string),
  mediaType: optional(4, string),
  uploaderId: plain(5, int64),
  creationDate: plain(6, int64),
})

export const StorageResourceInfos = message({ infos: list(1, StorageResourceInfo) })

export const AudioFile_Description = message({
  url: plain(1, string),
  duration: optional(2, int32),
  size: optional(3, int32),
  format: optional(4, string),
})

/**
 * A description, once given, needs its url: without it encoding throws, though the description
 * itself may be left out.
 */
export const AudioFile = message({
  description: optional(1, AudioFile_Description),
  data: optional(2, bytes),
})

export const VideoFile_Description = message({
  url: plain(1, string),
  duration: optional(2, int32),
  size: optional(3, int32),
  format: optional(4, string),
})

export const VideoFile = message({
  description: optional(1, VideoFile_Description),
  data: optional(2, bytes),
})

/**
 * The numbering differs from audio and video: field 3 is imageSize here and size there, under the
 * same tag 24.
 */
export const ImageFile_Description = message({
  url: plain(1, string),
  original: optional(2, bool),
  imageSize: optional(3, int32),
  fileSize: optional(4, int32),
})

export const ImageFile = message({
  description: optional(1, ImageFile_Description),
  data: optional(2, bytes),
})

export const File_Description = message({
  url: plain(1, string),
  size: optional(2, int32),
  format: optional(3, string),
})

export const File = message({
  description: optional(1, File_Description),
  data: optional(2, bytes),
})
