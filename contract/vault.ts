import type { Call, PageRequest, Time, ValueOf } from './wire'

export const SAFE_BOX_FILE_TEMPLATE_TYPE = { DEFAULT: 0, PASSWORD: 1, ADDRESS: 2, INVOICE: 3 } as const
export type SafeBoxFileTemplateType = ValueOf<typeof SAFE_BOX_FILE_TEMPLATE_TYPE>

export const MEDIA_TYPE = { UNKNOWN: 0, IMAGE: 1, VIDEO: 2 } as const
export type MediaType = ValueOf<typeof MEDIA_TYPE>

export interface SafeBoxStatus {
  is_set_password?: boolean
  is_lock?: boolean
  /** Empty when not locked; perhaps a date text. */
  unlock_at?: Time
}

export interface SafeBoxOpenResult {
  safe_box_token?: string
  is_lock?: boolean
  unlock_at?: Time
}

export interface SafeBoxFolder {
  id?: string
  name?: string
  is_default?: boolean
}

export interface SafeBoxMedia {
  type?: MediaType
  url?: string
  cover_thumbnail_url?: string
  cover_url?: string
  /** Whole seconds, as text. */
  duration?: string
  /** Bytes, as text. */
  size?: string
  width?: number
  height?: number
  ext?: string
  mime?: string
}

export interface SafeBoxAttachment {
  url?: string
  name?: string
  /** Bytes, as text. */
  size?: string
  ext?: string
  mime?: string
  icon?: string
  created_at?: Time
}

export interface SafeBoxFile {
  id?: string
  title?: string
  /** Of templates 1 to 3 the JSON text of a list of `SafeBoxTemplateField`. */
  content?: string
  template_type?: SafeBoxFileTemplateType
  created_at?: Time
  folder?: { id?: string; name?: string }
  medias?: SafeBoxMedia[]
  files?: SafeBoxAttachment[]
  cover?: { url?: string; is_video?: boolean }
}

export interface SafeBoxTemplateField {
  key: string
  value: string
}

export interface SafeBoxFileSaveRequest {
  /** Only when an existing item is changed. */
  id?: string
  /** "" is the default folder. */
  folder_id?: string
  title: string
  content: string
  template_type: SafeBoxFileTemplateType
  /** Both lists replace the stored ones; without them the stored ones stay. */
  medias?: SafeBoxMedia[]
  files?: SafeBoxAttachment[]
}

export interface SafeBoxFileTemplate {
  id?: string
  type?: SafeBoxFileTemplateType
  cover_url?: string
}

export interface ExtractedAddress {
  region?: string
  detail_address?: string
  name?: string
  phone?: string
}

export interface VaultCalls {
  'safe_box/status': Call<object, SafeBoxStatus>
  'safe_box/password/set': Call<{ password: string }>
  'safe_box/open': Call<{ password: string }, SafeBoxOpenResult>
  'safe_box/password/reset/verify': Call<{ code: string }, { token?: string }>
  'safe_box/password/reset': Call<{ password: string; token: string }>
  'safe_box/folders': Call<object, { folders?: SafeBoxFolder[] }>
  'safe_box/folder/create': Call<{ name: string }>
  'safe_box/folder/update': Call<{ id: string; name: string }>
  'safe_box/folder/delete': Call<{ id: string }>
  'safe_box/folders/drag_sort': Call<{ folder_ids: string[] }>
}

export interface VaultItemCalls {
  /** The one list whose next cursor is called `cursor`. */
  'safe_box/files': Call<
    PageRequest & { folder_id?: string; keyword?: string },
    { files?: SafeBoxFile[]; cursor?: string }
  >
  'safe_box/file/info': Call<{ id: string }, { file?: SafeBoxFile }>
  'safe_box/file/save': Call<SafeBoxFileSaveRequest, { id?: string }>
  'safe_box/file/attachment/add': Call<
    { id: string; media?: SafeBoxMedia; file?: SafeBoxAttachment },
    { media?: SafeBoxMedia; file?: SafeBoxAttachment }
  >
  'safe_box/file/folder/update': Call<{ id: string; folder_id: string }>
  'safe_box/file/delete': Call<{ id: string }>
  'safe_box/file_templates': Call<object, { templates?: SafeBoxFileTemplate[] }>
  'safe_box/extract_address': Call<{ text: string }, ExtractedAddress>
}
