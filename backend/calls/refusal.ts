import { type Answer, NOT_FOUND, REASON, type Reason } from '../../contract/envelope'

/** Thrown by whoever finds that a call can't be carried out; the caller gets it as the answer. */
export class Refusal extends Error {
  constructor(
    readonly code: number,
    message: string,
    readonly reason?: Reason,
  ) {
    super(message)
  }
}

/** Ends the call with a message for the user. */
export function refuse(message: string, code = 400): never {
  throw new Refusal(code, message)
}

export const signedOut = () => new Refusal(401, '登录已过期，请重新登录')
export const notFound = () => new Refusal(NOT_FOUND, '内容不存在')
export const badForm = () => new Refusal(400, '请求格式不正确')
export const unverified = () => new Refusal(403, '请先完成实名认证', REASON.REAL_NAME)

/** A caller who hung up in the middle of his request. */
const isHungUp = (error: unknown) => (error as NodeJS.ErrnoException).code === 'ECONNRESET'

/** Anything but a refusal is a fault of ours: it goes to the developer's console, not to the caller. */
export function failure(error: unknown): Answer {
  if (error instanceof Refusal) {
    const { code, message, reason } = error
    return { code, message, reason }
  }
  if (!isHungUp(error)) console.error(error)
  return { code: 500, message: '服务开小差了，请稍后重试' }
}
