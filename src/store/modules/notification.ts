import { defineStore } from 'pinia'
import { ref } from 'vue'
import { bus } from '@/kit/bus'
import { number } from '@/utils/answers'
import { call } from '@/utils/request'

/** Number of unread replies. */
export const useNotificationStore = defineStore('notification', () => {
  const unreadCount = ref(0)

  async function fetchUnreadCount() {
    const answer = await call('moment/notifications/unread/count', {}, { isShowToast: false })
    const [, data] = answer
    if (data) unreadCount.value = number(data.unread_count)
    return answer
  }

  function clearUnreadCount(): void {
    unreadCount.value = 0
  }

  bus.on('user:session-ended', clearUnreadCount)

  return { unreadCount, fetchUnreadCount, clearUnreadCount }
})
