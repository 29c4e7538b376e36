import type { Call, ValueOf } from './wire'

export const SMS_CODE_TYPE = {
  UNKNOWN: 0,
  LOGIN: 1,
  RESET_SAFE_BOX_PASSWORD: 2,
  UPDATE_PHONE_CURRENT: 3,
  UPDATE_PHONE_NEW: 4,
  INHERIT_PHONE_CHECK: 5,
} as const
export type SmsCodeType = ValueOf<typeof SMS_CODE_TYPE>

export const EMAIL_CODE_TYPE = { UNKNOWN: 0, INHERIT: 1 } as const
export type EmailCodeType = ValueOf<typeof EMAIL_CODE_TYPE>

export const REPORT_EVENT_TYPE = { UNKNOWN: 0, APP_START: 1 } as const
export type ReportEventType = ValueOf<typeof REPORT_EVENT_TYPE>

export interface SessionUser {
  id?: string
  username?: string
  avatar?: string
  phone?: string
}

/** Without `access_token` the sign-in failed. */
export interface LoginResult {
  access_token?: string
  refresh_token?: string
  user?: SessionUser
  is_new_user?: boolean
}

export interface SiteNotification {
  title?: string
  content?: string
  icon?: string
}

export interface SessionCalls {
  /** The only call in clear. The key is a bare 65-byte point or its 91-byte DER form, in Base64. */
  'server/public_key': Call<object, { public_key?: string }>
  'token/refresh': Call<{ refresh_token: string }, { access_token?: string; refresh_token?: string }>
  'sms/code/send': Call<{ phone: string; type: SmsCodeType }>
  'email/code/send': Call<{ email: string; type: EmailCodeType }>
  'mobile/login': Call<{ phone: string; code: string }, LoginResult>
  /** `token` comes from the carrier: "CM", "CU" or "CT". */
  'mobile/quick_login': Call<{ token?: string; carrier?: string; app_id?: string }, LoginResult>
  'user/real_name_auth': Call<{ name: string; id_card: string }>
  'channel/visible/info': Call<object, { is_visible_for_channel?: boolean }>
  'event/report': Call<{ type: ReportEventType }>
  site_notifications: Call<object, { notifications?: SiteNotification[] }>
  'account/phone/update/verify_current': Call<{ current_code: string }, { verify_token?: string }>
  'account/phone/update/confirm': Call<{ phone: string; new_code: string; verify_token: string }>
  'user/info': Call<object, { user?: SessionUser }>
  'account/logout': Call
  'account/close': Call
}
