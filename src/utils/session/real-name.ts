import { GENDER, type Gender } from '@contract/profile'
import { call } from '@/utils/request'

export const verifyRealName = (name: string, id_card: string) =>
  call('user/real_name_auth', { name, id_card }, { isShowToast: true, retry: true })

/** "李*明" for 李小明, "张*" for 张三. */
export const maskName = (name: string): string =>
  name.length > 2 ? `${name[0]}${'*'.repeat(name.length - 2)}${name.at(-1)}` : name && `${name[0]}*`

/** Shows the first and the last character. */
export const maskIdCard = (idCard: string): string => idCard.replace(/(?!^).(?=.)/g, '*')

/** The 17th digit of an identity number is odd for men. */
export function genderOfIdCard(idCard: string): Gender {
  const digit = /^.{16}(\d).$/.exec(idCard)?.[1]
  if (!digit) return GENDER.UNKNOWN
  return Number(digit) % 2 ? GENDER.MALE : GENDER.FEMALE
}
