import { afterAll, expect, test } from 'vitest'
import { BIOMETRICS_PASS, control, onPage, signIn, startWorld } from './world'

const world = await startWorld()
afterAll(world.end)

test('a tester sorts cards, and sends errors and a crash on their way', async () => {
  await world.order('notify', { notifications: [] })
  const phone = await world.openPhone(BIOMETRICS_PASS)
  await signIn(phone, '13800000001')
  await onPage(phone, 'pages/home/index').waitFor()
  await control(phone, 'raise', 'openPage', '/pages/examples/index')
  await phone.getByText('手势绑定九宫格排序').click()

  const sorting = onPage(phone, 'pages/examples/media-sort/index')
  const place = (label: string) => sorting.locator('.card', { hasText: label }).boundingBox()
  await sorting.waitFor()
  // The page slides in.
  await expect.poll(async () => (await place('海边'))?.x).toBeLessThan(60)
  const [from, to] = [(await place('海边'))!, (await place('街角'))!]
  await phone.mouse.move(from.x + 40, from.y + 40)
  await phone.mouse.down()
  await sorting.getByText('鬼影跟手').waitFor()
  await expect.poll(() => sorting.locator('.ghost.is-shown').count()).toBe(1)
  await phone.mouse.move(to.x + 40, to.y + 40, { steps: 5 })
  await phone.mouse.up()
  await sorting.getByText('1.旅行  2.街角  3.海边  4.手作').waitFor()
  await sorting.getByText('长按卡片开始拖拽，').waitFor()
  await control(phone, 'raise', 'pressBack')

  await phone.getByText('Bugly 测试页').click()
  const reports = async () => {
    const calls = (await control(phone, 'records', 'call')) as { name: string }[]
    return calls.filter(({ name }) => name === 'Bugly-Crash.reportCaughtException')
  }
  for (const [index, button] of ['SyntaxError', 'Promise 异常', '异步全局异常'].entries()) {
    await phone.getByRole('button', { name: button }).click()
    await expect.poll(async () => (await reports()).length).toBe(index + 1)
  }
  await phone.getByRole('button', { name: '触发 Java Crash' }).click()
  await phone.getByText(/已停止运行/).click()
  await onPage(phone, 'pages/home/index').waitFor()
})
