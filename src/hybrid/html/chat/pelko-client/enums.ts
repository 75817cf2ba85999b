export enum DeviceType {
  DESKTOP = 0,
  BROWSER = 1,
  IOS = 2,
  ANDROID = 3,
  OTHERS = 4,
  UNKNOWN = 5,
  UNRECOGNIZED = -1,
}

export enum UserStatus {
  AVAILABLE = 0,
  OFFLINE = 1,
  INVISIBLE = 2,
  BUSY = 3,
  DO_NOT_DISTURB = 4,
  AWAY = 5,
  BE_RIGHT_BACK = 6,
  UNRECOGNIZED = -1,
}

export enum GroupMemberRole {
  OWNER = 0,
  MANAGER = 1,
  MEMBER = 2,
  GUEST = 3,
  ANONYMOUS_GUEST = 4,
  UNRECOGNIZED = -1,
}

export enum ProfileAccessStrategy {
  ALL = 0,
  ALL_EXCEPT_BLOCKED_USERS = 1,
  FRIENDS = 2,
  UNRECOGNIZED = -1,
}

export enum ResponseAction {
  ACCEPT = 0,
  DECLINE = 1,
  IGNORE = 2,
  UNRECOGNIZED = -1,
}

export enum StorageResourceType {
  USER_PROFILE_PICTURE = 0,
  GROUP_PROFILE_PICTURE = 1,
  MESSAGE_ATTACHMENT = 2,
  UNRECOGNIZED = -1,
}

/** Why a session ended. */
export enum SessionCloseStatus {
  ILLEGAL_REQUEST = 100,
  HEARTBEAT_TIMEOUT = 110,
  LOGIN_TIMEOUT = 111,
  SWITCH = 112,
  SERVER_ERROR = 200,
  SERVER_CLOSED = 201,
  SERVER_UNAVAILABLE = 202,
  CONNECTION_CLOSED = 300,
  UNKNOWN_ERROR = 400,
  DISCONNECTED_BY_CLIENT = 500,
  DISCONNECTED_BY_OTHER_DEVICE = 501,
  DISCONNECTED_BY_ADMIN = 600,
  USER_IS_DELETED_OR_INACTIVATED = 700,
  USER_IS_BLOCKED = 701,
}

/** The first byte of a system message's first record. */
export enum BuiltinSystemMessageType {
  NORMAL = 0,
  RECALL_MESSAGE = 1,
}
