import { call } from '@/utils/request'

export async function sendFeedback(content: string): Promise<boolean> {
  const [error] = await call('feedback/submit', { content }, { isShowToast: false })
  return !error
}
