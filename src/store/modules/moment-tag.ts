import { defineStore } from 'pinia'
import { ref } from 'vue'
import { bus } from '@/kit/bus'
import type { MomentTag } from '@/utils/moment/records'

/** The user's tags, in the order of the service. The first one stands for all moments. */
export const useMomentTagStore = defineStore('momentTag', () => {
  const tags = ref<MomentTag[]>([])

  const setTags = (list: MomentTag[]): void => void (tags.value = list)
  bus.on('user:session-ended', () => setTags([]))

  return { tags, setTags }
})
