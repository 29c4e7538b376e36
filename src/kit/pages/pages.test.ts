import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { cdp } from 'vitest/browser'
import { createApp, defineComponent, effectScope, h, onBeforeUnmount, onMounted, onScopeDispose } from 'vue'
import { onAppShow, runApp } from '../app'
import { controls } from '../controls'
import { pause } from '../pause'
import {
  defineRoutes,
  navigateBack,
  navigateTo,
  onBackPress,
  onHide,
  onLoad,
  onReady,
  onShow,
  onUnload,
  pageList,
  pageState,
  redirectTo,
  reLaunch,
  useOpenerChannel,
  usePopGesture,
} from './index'
import PageStack from './PageStack.vue'

declare module './index' {
  interface ChannelMessages {
    greeting: string
  }
}

let told: string[] = []

const page = (name: string, more: () => void = () => {}) =>
  defineComponent(() => {
    onLoad((query) => void told.push(`${name} load ${JSON.stringify(query)}`))
    onMounted(() => told.push(`${name} mounted`))
    onShow(() => void told.push(`${name} show`))
    onReady(() => void told.push(`${name} ready`))
    onHide(() => void told.push(`${name} hide`))
    onBeforeUnmount(() => told.push(`${name} unmount`))
    onUnload(() => void told.push(`${name} unload with ${pageList().at(-1)?.route} on top`))
    more()
    return () => h('p', name)
  })

const route = (component: ReturnType<typeof page>) => ({ window: {}, load: async () => component })

let start: string[]

beforeAll(async () => {
  controls.set('system.device', { answer: { platform: 'ios' } })
  defineRoutes({
    home: route(page('home')),
    a: route(page('a')),
    b: route(page('b', () => useOpenerChannel().emit('greeting', 'from b'))),
    guarded: route(page('guarded', () => (usePopGesture().value = 'none'))),
    stays: route(page('stays', () => onBackPress((source) => source === 'app'))),
  })
  document.body.innerHTML = '<div id="app"></div>'
  onAppShow(() => void told.push('app show'))
  await runApp(
    createApp(() => h(PageStack)),
    '/home',
  )
  start = [...told]
})

beforeEach(async () => {
  await finished(reLaunch, '/home')
  told = []
})

const finished = (navigate: (options: { url: string; complete: () => void }) => void, url = '') =>
  new Promise<void>((complete) => navigate({ url, complete }))

test('the app shows before its first page loads; pages cover and uncover each other in order', async () => {
  expect(start).toEqual(['app show', 'home load {}', 'home mounted', 'home show', 'home ready'])
  await finished((options) => navigateTo({ ...options, success: () => told.push('opened') }), '/a?x=%20&y=')
  expect(told).toEqual(['home hide', 'a load {"x":"%20","y":""}', 'a mounted', 'a show', 'a ready', 'opened'])
  told = []
  await finished((options) => navigateBack({ ...options, success: () => told.push('closed') }))
  expect(told).toEqual(['a unmount', 'a unload with home on top', 'home show', 'closed'])
})

test('replacing and relaunching unload the old pages, the topmost first', async () => {
  await finished(navigateTo, '/a')
  told = []
  await finished(redirectTo, '/b')
  expect(told.slice(0, 3)).toEqual(['a unmount', 'a unload with home on top', 'b load {}'])
  told = []
  await finished(reLaunch, '/a')
  expect(told.filter((line) => line.includes('unload'))).toEqual([
    'b unload with undefined on top',
    'home unload with undefined on top',
  ])
  expect(pageList()).toMatchObject([{ route: 'a', query: {} }])
})

test('a page that is not there leaves everything as it was', async () => {
  const failure = await new Promise<{ errMsg: string }>((fail) => navigateTo({ url: '/nowhere?x=1', fail }))
  expect(failure.errMsg).toMatch(/page.*not found/)
  expect(told).toEqual([])
})

test('a page may refuse a back of the app and let the back key through', async () => {
  await finished(navigateTo, '/stays')
  const failure = await new Promise((fail) => navigateBack({ fail }))
  expect(failure).toMatchObject({ errMsg: expect.stringContaining('stays') })
  controls.raise('pressBack')
  await expect.poll(() => pageList().length).toBe(1)
})

test('a message waits for its first listener', async () => {
  const greeting = await new Promise((hear) =>
    navigateTo({ url: '/b', success: ({ eventChannel }) => eventChannel.on('greeting', hear) }),
  )
  expect(greeting).toBe('from b')
})

test('state belongs to the page that is touched, and late code to the one in front until the next has come', async () => {
  const owner = () => pageState('owner', () => pageList().at(-1)!.route)
  expect(owner()).toBe('home')
  const owners: string[] = []
  const success = () => {
    const text = document.querySelector<HTMLElement>('[data-route="a"] p')!
    text.addEventListener('click', () => owners.push(owner()))
    text.click()
    setTimeout(() => owners.push(owner()), 50)
  }
  await new Promise<void>((complete) => navigateTo({ url: '/a', success, complete }))
  expect([...owners, owner()]).toEqual(['a', 'home', 'a'])
})

test('what a component keeps in the state of its page lives until the page closes', async () => {
  const ended = vi.fn()
  await new Promise<void>((complete) => navigateTo({ url: '/a', animationType: 'none', complete }))
  const component = effectScope()
  component.run(() => pageState('kept', () => onScopeDispose(ended)))
  component.stop()
  expect(ended).not.toHaveBeenCalled()
  await new Promise<void>((complete) => navigateBack({ animationType: 'none', complete }))
  expect(ended).toHaveBeenCalledOnce()
})

test('fifty pages leave nothing behind but the first, whose state is its own', async () => {
  pageState('count', () => ({ of: 'home' }))
  for (let count = 0; count < 50; count++) {
    await new Promise<void>((complete) => navigateTo({ url: '/a', animationType: 'none', complete }))
    expect(pageState('count', () => ({ of: 'a' })).of).toBe('a')
    await new Promise<void>((complete) => navigateBack({ animationType: 'none', complete }))
  }
  expect(pageState('count', () => ({ of: 'a' })).of).toBe('home')
  expect(document.querySelectorAll('.page')).toHaveLength(1)
})

const leftOf = (name: string) =>
  document.querySelector(`[data-route="${name}"]`)?.getBoundingClientRect().left ?? Infinity

test('a closing page moves as soon as an opening one', async () => {
  await finished(navigateTo, '/a')
  navigateBack()
  await expect.poll(() => told).toContain('a unload with home on top')
  await pause(50)
  expect(leftOf('a')).toBeGreaterThan(innerWidth / 4)
})

test('the second tap of a double tap meets neither the page that opens nor the one below that closes', async () => {
  const met: unknown[] = []
  const tapAgain = () =>
    met.push(document.elementFromPoint(100, 300)?.closest<HTMLElement>('.page')?.dataset.route)
  const options = { success: tapAgain, animationType: 'none' } as const
  await pause(400)
  await new Promise<void>((complete) => navigateTo({ ...options, url: '/a', complete }))
  await pause(400)
  await new Promise<void>((complete) => navigateBack({ ...options, complete }))
  await pause(400)
  tapAgain()
  expect(met).toEqual([undefined, undefined, 'home'])
})

const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', x?: number) =>
  cdp().send('Input.dispatchTouchEvent', { type, touchPoints: x === undefined ? [] : [{ x, y: 300 }] })

async function drawFromEdge(distance: number, look = () => {}) {
  await touch('touchStart', 5)
  for (let step = 1; step <= 4; step++) await touch('touchMove', 5 + (distance * step) / 4)
  await pause(100)
  look()
  await touch('touchEnd')
  await pause(500)
}

test('on iOS a finger from the left edge takes the page with it, where the page allows it', async () => {
  await finished(navigateTo, '/a')
  await drawFromEdge(80, () => expect(leftOf('a')).toBeGreaterThan(70))
  expect([pageList().length, leftOf('a')], 'let go too early').toEqual([2, 0])
  await drawFromEdge(250)
  expect(pageList()).toHaveLength(1)
  await finished(navigateTo, '/guarded')
  await drawFromEdge(250, () => expect(leftOf('guarded')).toBe(0))
  expect(pageList()).toHaveLength(2)
})
