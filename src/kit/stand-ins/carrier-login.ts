import { quickLoginToken } from '@contract/quick-login'
import type { Carrier, CarrierLoginPlugin } from '@contract/shell'
import { showScreen } from '../screens'
import { setting } from '../settings'

const carrier: Carrier = 'CM'

/** Simulates the SIM card and the carrier, which confirms the number with a one-time token. */
export function carrierLogin(): CarrierLoginPlugin {
  const phone = setting('SIM_NUMBER', '13800000001')
  const phoneNumber = `${phone.slice(0, 3)}****${phone.slice(-4)}`
  let appId = ''
  let page = new AbortController()

  function openPage() {
    page = new AbortController()
    const load = () => import('../screens/CarrierScreen.vue')
    return showScreen<'login' | 'other'>(load, { phoneNumber }, page.signal)
  }

  return {
    init(options, answer) {
      appId = options.appId
      answer({ success: true })
    },
    preLogin: (answer) => answer({ success: true, phoneNumber, carrier }),
    async startLogin(onPage, onLogin, onOtherLogin) {
      onPage({ code: 1000 })
      const choice = await openPage()
      if (choice === 'login') onLogin({ code: 1000, result: { token: quickLoginToken(phone) } })
      else if (choice === 'other') onOtherLogin({ code: 9001 })
      else onLogin({ code: 1011 })
    },
    async oneTapLogin(answer) {
      const choice = await openPage()
      if (choice === 'login') answer({ success: true, token: quickLoginToken(phone), carrier, appId })
      else answer({ success: false, cancelled: true })
    },
    closeAuthPage: () => page.abort(),
  }
}
