import { GENDER } from '../../../contract/profile'
import { phoneOfQuickLoginToken } from '../../../contract/quick-login'
import {
  EMAIL_CODE_TYPE,
  REPORT_EVENT_TYPE,
  type SessionCalls,
  SMS_CODE_TYPE,
} from '../../../contract/session'
import { hashOf, publicKey } from '../../records/secrets'
import { CLOSING_TIME, removeWithAll } from '../../records/state'
import { call, type Caller, type Handlers } from '../call'
import { email, oneOf, phone, text, wording } from '../forms'
import { refuse } from '../refusal'
import { checkToken, giveToken, sendCode, takeCode } from './codes'
import { refresh, sessionUser, signIn, signOutEverywhere } from './sessions'

/** The app may lose one answer on its way to the first page. */
const GREETED_TWICE = 2

const isTaken = ({ state }: Caller, number: string) =>
  state.accounts.find((account) => account.phone === number)

export const session: Handlers<SessionCalls> = {
  'server/public_key': call({}, (_, { state }) => ({
    public_key: publicKey(state.settings.sealing_key, state.settings.key_form),
  })),

  'token/refresh': call({ refresh_token: text }, ({ refresh_token }, caller) =>
    refresh(caller, refresh_token),
  ),

  'sms/code/send': call({ phone, type: oneOf(SMS_CODE_TYPE) }, ({ phone, type }, caller) => {
    const { UNKNOWN, LOGIN, INHERIT_PHONE_CHECK, UPDATE_PHONE_NEW } = SMS_CODE_TYPE
    if (type === UNKNOWN) refuse('验证码类型不正确')
    const isOpen = type === LOGIN || type === INHERIT_PHONE_CHECK
    if (!isOpen && type !== UPDATE_PHONE_NEW && phone !== caller.user.phone) refuse('请使用当前账号的手机号')
    const owner = isOpen ? undefined : caller.user.id
    sendCode(caller, { way: 'sms', to: phone, type, owner }, type === INHERIT_PHONE_CHECK ? 6 : 4)
  }),

  'email/code/send': call(
    { email, type: oneOf({ INHERIT: EMAIL_CODE_TYPE.INHERIT }) },
    ({ email, type }, caller) => sendCode(caller, { way: 'email', to: email, type }, 6),
  ),

  'mobile/login': call({ phone, code: text }, ({ phone, code }, caller) => {
    takeCode(caller, { way: 'sms', to: phone, type: SMS_CODE_TYPE.LOGIN }, code)
    return signIn(caller, phone)
  }),

  'mobile/quick_login': call({ token: text, carrier: text, app_id: text }, ({ token }, caller) => {
    const number = phoneOfQuickLoginToken(token)
    const { spentTokens } = caller.state
    if (!number || spentTokens.has(hashOf(token))) refuse('一键登录失败，请使用验证码登录')
    spentTokens.add({ id: hashOf(token) })
    return signIn(caller, number)
  }),

  'user/real_name_auth': call({ name: wording('姓名', 50), id_card: text }, ({ name, id_card }, caller) => {
    if (!/^\d{17}[\dX]$/i.test(id_card)) refuse('请输入正确的身份证号')
    const gender = Number(id_card[16]) % 2 ? GENDER.MALE : GENDER.FEMALE
    caller.changeUser({ real_name: { name, id_card }, username: name, gender })
  }),

  'channel/visible/info': call({}, (_, { state }) => ({
    is_visible_for_channel: state.settings.channel_visible,
  })),

  'event/report': call({ type: oneOf(REPORT_EVENT_TYPE) }, () => {}),

  site_notifications: call({}, (_, { state, user }) => {
    const due = state.greetings.filter(({ owner, answered }) => owner === user.id && answered < GREETED_TWICE)
    for (const { id, answered } of due) state.greetings.change(id, { answered: answered + 1 })
    return { notifications: due.map(({ title, content, icon }) => ({ title, content, icon })) }
  }),

  'account/phone/update/verify_current': call({ current_code: text }, ({ current_code }, caller) => {
    const { id, phone } = caller.user
    takeCode(
      caller,
      { way: 'sms', to: phone, type: SMS_CODE_TYPE.UPDATE_PHONE_CURRENT, owner: id },
      current_code,
    )
    return { verify_token: giveToken(caller, 'phone') }
  }),

  'account/phone/update/confirm': call(
    { phone, new_code: text, verify_token: text },
    ({ phone, new_code, verify_token }, caller) => {
      const token = checkToken(caller, verify_token, 'phone')
      if (isTaken(caller, phone)) refuse('该手机号已被使用')
      takeCode(
        caller,
        { way: 'sms', to: phone, type: SMS_CODE_TYPE.UPDATE_PHONE_NEW, owner: caller.user.id },
        new_code,
      )
      token.spend()
      caller.changeUser({ phone })
    },
  ),

  'user/info': call({}, (_, { user }) => ({ user: sessionUser(user) })),

  'account/logout': call({}, (_, { state, session }) => removeWithAll(state, session!.id)),

  'account/close': call({}, (_, caller) => {
    caller.changeUser({ closes_at: caller.now + CLOSING_TIME })
    signOutEverywhere(caller)
  }),
}
