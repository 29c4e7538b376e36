import { ensurePermission } from '@/hooks/permission'

/** For reminders that come as notifications: without the permission they never arrive. */
export const ensureNotifications = (): Promise<boolean> =>
  ensurePermission(
    'push',
    '通知权限申请',
    '当前提醒方式包含离线通知，请先开启通知权限，以免错过重要日子的提醒。',
  )
