import type { Call, ValueOf } from './wire'

export const UPDATE_TYPE = { UNKNOWN: 0, FORCE: 1, NORMAL: 2, SILENT: 3 } as const
export type UpdateType = ValueOf<typeof UPDATE_TYPE>

/** `WGT` is a resource package, `FULL` the whole app. */
export const UPDATE_METHOD = { UNKNOWN: 0, WGT: 1, FULL: 2 } as const
export type UpdateMethod = ValueOf<typeof UPDATE_METHOD>

export interface PushRegistration {
  deviceToken: string
  pushPlatform: 'umeng'
  deviceBrand?: string
  deviceModel?: string
  osVersion?: string
  language?: string
  /** Minutes behind UTC: "-480" in China. */
  timezone?: string
  appKey?: string
}

export interface SpeechToken {
  app_id?: string
  token?: string
  cluster_id?: string
}

export interface UpdateCheckResponse {
  version?: string
  /** One note a line. */
  content?: string
  has_update?: boolean
  url?: string
  update_type?: UpdateType
  update_method?: UpdateMethod
  /** Base64 of the package's ECDSA signature with P-256 and SHA-256: the 64 bytes of r and s. */
  signature?: string
}

/** A credential for one user and one slot of the object storage: all but `expire_time` and `headers` are required. */
export interface StorageCredential {
  endpoint?: string
  region?: string
  access_key?: string
  secret_key?: string
  security_token?: string
  bucket?: string
  object_key_prefix?: string
  /** Seconds, milliseconds or a date, as text. */
  expire_time?: string
  /** They go along with every upload. */
  headers?: Record<string, string>
}

export interface DeviceCalls {
  'device/register': Call<PushRegistration>
  'asr/temp_token': Call<object, SpeechToken>
  'check/update': Call<object, UpdateCheckResponse>
}

export interface StorageCalls {
  'tos/tmp_key': Call<{ is_kms?: boolean }, StorageCredential>
  'tos/object/pre_signed_url': Call<{ url: string }, { pre_signed_url?: string }>
}
