/**
 * Shows a change before the service has agreed to it, and takes it back when that refuses:
 * `await atOnce((isOn) => (story.isLiked = isOn), async () => !(await call('moment/like', …))[0])`
 */
export async function atOnce(show: (isOn: boolean) => void, ask: () => Promise<boolean>): Promise<boolean> {
  show(true)
  const isAgreed = await ask()
  if (!isAgreed) show(false)
  return isAgreed
}
