import { guardedNavigateTo, type PageUrl } from '@/utils/navigation'

/** The links below the sign-in form, in their order. */
export const protocolLinks = [{ text: '《用户协议》' }, { text: '和' }, { text: '《隐私政策》' }]

const pages: (PageUrl | undefined)[] = [
  '/pages/user/settings/agreement',
  undefined,
  '/pages/user/settings/privacy',
]

export function openProtocol(index: number): void {
  const url = pages[index]
  if (url) guardedNavigateTo({ url })
}
