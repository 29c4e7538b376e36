import type * as Wire from '@contract/session'
import { type FieldsOf, listOf, record, text } from './answers'
import { call } from './request'

const readNotification = record({
  title: text,
  content: text,
  icon: text,
} satisfies FieldsOf<Wire.SiteNotification>)
export type SiteNotification = ReturnType<typeof readNotification>

export const requestSiteNotifications = () =>
  call('site_notifications', {}, { isShowToast: false }, ({ notifications }) =>
    listOf(readNotification)(notifications),
  )
