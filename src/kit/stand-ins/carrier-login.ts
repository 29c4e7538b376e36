import { quickLoginToken } from '@contract/quick-login'
import { showScreen } from '../screens'
import { setting } from '../settings'

export type Carrier = 'CM' | 'CU' | 'CT'

export interface CarrierStep {
  code: number
  /** On success {`token`}, otherwise the carrier's message, sometimes as JSON text. */
  result?: string | { token?: string }
}

export interface CarrierAnswer {
  success: boolean
  message?: string
  cancelled?: boolean
  /** Masked. */
  phoneNumber?: string
  carrier?: Carrier
  token?: string
  appId?: string
}

type Answer = (answer: CarrierAnswer) => void

export interface CarrierLoginPlugin {
  init(options: { appId: string }, answer: Answer): void
  preLogin(answer: Answer): void
  /** Android. Codes: page open 1000, signed in 1000, cancelled 1011, other way to sign in 9001. */
  startLogin(
    onPage: (step: CarrierStep) => void,
    onLogin: (step: CarrierStep) => void,
    onOtherLogin: (step: CarrierStep) => void,
  ): void
  /** iOS. */
  oneTapLogin(answer: Answer): void
  closeAuthPage?(): void
}

declare module '../plugins' {
  interface Plugins {
    'Tencent-Login': CarrierLoginPlugin
  }
}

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
