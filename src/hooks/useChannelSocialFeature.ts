import { computed } from 'vue'
import { EnvConfig } from '@/config/env'
import { useUserStore } from '@/store/modules/user'

/** One app store allows no AI writing help until the service has cleared the app for it. */
export function useChannelSocialFeature() {
  const user = useUserStore()
  return {
    shouldHideChannelSocialFeature: computed(
      () => EnvConfig.appChannel === 'huawei' && !user.isVisibleForChannel,
    ),
  }
}
