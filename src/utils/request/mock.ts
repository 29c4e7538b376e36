import type { RequestResult } from './options'
import type { CallContext } from './send'

/** Returns the mock answer for a call, if there is one. */
export async function answerFromMock({
  originalOptions,
  options,
  config,
}: CallContext): Promise<RequestResult | undefined> {
  const { mock = config.useMock, loading, isShowToast = true } = options
  if (!mock || !config.mockAdapter) return undefined
  if (loading) config.showLoading?.()
  try {
    const body = await config.mockAdapter(originalOptions.url, originalOptions.data)
    if (!body) return undefined
    if (body.code === 200) return [undefined, body.data ?? undefined]
    const message = body.message || 'Mock Error'
    if (isShowToast) config.showToast?.({ title: message })
    return [{ code: body.code, message }, undefined]
  } catch {
    return [{ code: 500, message: 'Mock Adapter Error' }, undefined]
  } finally {
    if (loading) config.hideLoading?.()
  }
}
