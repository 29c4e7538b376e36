import type { Ref } from 'vue'
import { onAppShow } from '@/kit/app'
import { useEmergencyContactStore } from '@/store/modules/emergency-contact'
import { sendLateLogout } from '@/utils/session/late-logout'
import { useAlarms } from './use-alarms'
import { useUploads } from './use-uploads'

/** What the app does beside its pages, at the start and after each return. */
export function startBackgroundWork(isLocked: Ref<boolean>): void {
  useUploads()
  useAlarms(isLocked)
  const catchUp = () => {
    void sendLateLogout()
    useEmergencyContactStore().setEmergencyLastOpenAt(Date.now())
  }
  catchUp()
  onAppShow(catchUp)
}
