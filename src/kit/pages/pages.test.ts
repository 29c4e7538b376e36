import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import {
  type Component,
  createApp,
  defineComponent,
  effectScope,
  h,
  onBeforeUnmount,
  onMounted,
  onScopeDispose,
  ref,
} from 'vue'
import { drag, touch } from '@/testing/touch'
import { onAppShow, runApp } from '../app'
import { controls } from '../controls'
import { showModal } from '../dialogs'
import { pause } from '../pause'
import {
  allowPages,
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

let events: string[] = []

const page = (name: string, more: () => void = () => {}) =>
  defineComponent(() => {
    onLoad((query) => void events.push(`${name} load ${JSON.stringify(query)}`))
    onMounted(() => events.push(`${name} mounted`))
    onShow(() => void events.push(`${name} show`))
    onReady(() => void events.push(`${name} ready`))
    onHide(() => void events.push(`${name} hide`))
    onBeforeUnmount(() => events.push(`${name} unmount`))
    onUnload(() => void events.push(`${name} unload with ${pageList().at(-1)?.route} on top`))
    more()
    return () => h('p', name)
  })

const route = (component: ReturnType<typeof page>) => ({ window: {}, load: async () => component })

let start: string[]
let finishLoading = () => {}
const slowCode = new Promise<Component>((resolve) => (finishLoading = () => resolve(page('slow'))))

beforeAll(async () => {
  controls.set('system.device', { answer: { platform: 'ios' } })
  defineRoutes({
    home: route(page('home')),
    a: route(page('a')),
    b: route(page('b', () => useOpenerChannel().emit('greeting', 'from b'))),
    private: route(page('private')),
    secret: { window: { transparent: true }, load: async () => page('secret') },
    guarded: route(page('guarded', () => (usePopGesture().value = 'none'))),
    slow: { window: {}, load: () => slowCode },
    late: { window: {}, load: () => slowCode },
    message: { window: { transparent: true }, load: async () => page('message') },
    stays: route(page('stays', () => onBackPress((source) => source === 'app'))),
  })
  document.body.innerHTML = '<div id="app"></div>'
  onAppShow(() => void events.push('app show'))
  await runApp(
    createApp(() => h(PageStack)),
    '/home',
  )
  start = [...events]
})

beforeEach(async () => {
  await finished(reLaunch, '/home')
  events = []
})

const finished = (navigate: (options: { url: string; complete: () => void }) => void, url = '') =>
  new Promise<void>((complete) => navigate({ url, complete }))

test('the app shows before its first page loads; pages cover and uncover each other in order', async () => {
  expect(start).toEqual(['app show', 'home load {}', 'home mounted', 'home show', 'home ready'])
  await finished((options) => navigateTo({ ...options, success: () => events.push('opened') }), '/a?x=%20&y=')
  expect(events).toEqual([
    'home hide',
    'a load {"x":"%20","y":""}',
    'a mounted',
    'a show',
    'a ready',
    'opened',
  ])
  events = []
  await finished((options) => navigateBack({ ...options, success: () => events.push('closed') }))
  expect(events).toEqual(['a unmount', 'a unload with home on top', 'home show', 'closed'])
})

test('a page that is uncovered while the app is hidden shows when the app does', async () => {
  await finished(navigateTo, '/a')
  controls.raise('hideApp')
  events = []
  await finished(navigateBack)
  expect(events).not.toContain('home show')
  controls.raise('showApp')
  expect(events.slice(-2)).toEqual(['app show', 'home show'])
})

test('a page tapped just before the phone locks opens, though no frame comes until the return', async () => {
  const frames = vi.spyOn(window, 'requestAnimationFrame').mockReturnValue(0)
  navigateTo({ url: '/a', animationType: 'none' })
  await pause(50)
  document.dispatchEvent(new Event('visibilitychange'))
  await expect.poll(() => pageList().length).toBe(2)
  frames.mockRestore()
})

test('redirectTo and reLaunch unload the old pages, the top one first', async () => {
  await finished(navigateTo, '/a')
  events = []
  await finished(redirectTo, '/b')
  expect(events.slice(0, 3)).toEqual(['a unmount', 'a unload with home on top', 'b load {}'])
  events = []
  await finished(reLaunch, '/a')
  expect(events.filter((line) => line.includes('unload'))).toEqual([
    'b unload with undefined on top',
    'home unload with undefined on top',
  ])
  expect(pageList()).toMatchObject([{ route: 'a', query: {} }])
})

test('opening an unknown page changes nothing', async () => {
  const failure = await new Promise<{ errMsg: string }>((fail) => navigateTo({ url: '/nowhere?x=1', fail }))
  expect(failure.errMsg).toMatch(/page.*not found/)
  expect(events).toEqual([])
})

test('a page can refuse a back by the app and still allow the back key', async () => {
  await finished(navigateTo, '/stays')
  const failure = await new Promise((fail) => navigateBack({ fail }))
  expect(failure).toMatchObject({ errMsg: expect.stringContaining('stays') })
  controls.raise('pressBack')
  await expect.poll(() => pageList().length).toBe(1)
  // From the first page the back key leaves the shell.
  window.mivraShell = {}
  const close = vi.spyOn(window, 'close').mockReturnValue()
  dispatchEvent(new PopStateEvent('popstate'))
  expect(close).toHaveBeenCalled()
})

test('a message waits for its first listener', async () => {
  const receive = vi.fn()
  await new Promise<void>((complete) =>
    navigateTo({ url: '/b', success: ({ eventChannel }) => eventChannel.on('greeting', receive), complete }),
  )
  expect(receive).toHaveBeenCalledWith('from b')
})

test('state belongs to the touched page; late code uses the front page until a transition has ended', async () => {
  const owner = () => pageState('owner', () => pageList().at(-1)!.route)
  expect(owner()).toBe('home')
  const owners: string[] = []
  const success = () => {
    const text = document.querySelector<HTMLElement>('[data-route="a"] p')!
    text.addEventListener('click', () => owners.push(owner()))
    text.click()
    setTimeout(() => {
      owners.push(owner())
      for (const animation of document.getAnimations()) animation.finish()
    })
  }
  const animationDuration = 60_000
  await new Promise<void>((complete) => navigateTo({ url: '/a', animationDuration, success, complete }))
  expect([...owners, owner()]).toEqual(['a', 'home', 'a'])
})

test('page state survives the component that created it, until the page closes', async () => {
  const ended = vi.fn()
  await new Promise<void>((complete) => navigateTo({ url: '/a', animationType: 'none', complete }))
  const component = effectScope()
  component.run(() => pageState('kept', () => onScopeDispose(ended)))
  component.stop()
  expect(ended).not.toHaveBeenCalled()
  await new Promise<void>((complete) => navigateBack({ animationType: 'none', complete }))
  expect(ended).toHaveBeenCalledOnce()
})

test('after fifty opened and closed pages only the first one is left, with its own state', async () => {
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

test('a closing page starts to move at once', async () => {
  await finished(navigateTo, '/a')
  navigateBack()
  await expect.poll(() => events).toContain('a unload with home on top')
  const [animation] = document.querySelector('[data-route="a"]')!.getAnimations()
  animation!.currentTime = 50
  expect(leftOf('a')).toBeGreaterThan(innerWidth / 4)
})

test('the second tap of a double tap reaches neither an opened page nor the page below a closed one', async () => {
  const tappedPages: unknown[] = []
  const record = ({ target }: Event) =>
    tappedPages.push((target as Element).closest<HTMLElement>('.page')?.dataset.route)
  document.addEventListener('click', record)
  vi.useFakeTimers({ toFake: ['performance'] })
  const tap = async (y: number) => {
    await touch('touchStart', { x: 100, y })
    await touch('touchEnd')
    await pause(50)
  }
  const change = (navigate: typeof navigateTo | typeof navigateBack) =>
    new Promise<void>((complete) => navigate({ url: '/a', animationType: 'none' as never, complete }))
  await tap(300)
  await change(navigateTo)
  await tap(305)
  await tap(400)
  await change(navigateBack)
  await tap(405)
  await tap(500)
  vi.advanceTimersByTime(400)
  await tap(405)
  expect(tappedPages).toEqual(['home', 'a', 'home', 'home'])
  vi.useRealTimers()
  document.removeEventListener('click', record)
})

test('a closing page takes no taps', async () => {
  await finished(navigateTo, '/a')
  navigateBack()
  await expect.poll(() => events).toContain('a unload with home on top')
  const pageAt = (x: number) =>
    document.elementFromPoint(x, 300)?.closest<HTMLElement>('.page')?.dataset.route
  expect([leftOf('a') < innerWidth, pageAt(innerWidth - 1)]).toEqual([true, 'home'])
})

test('a navigation that comes too late closes no other page', async () => {
  await finished(navigateTo, '/a')
  await finished(navigateTo, '/b')
  navigateBack()
  await finished(navigateBack)
  expect(pageList().map(({ route }) => route)).toEqual(['home', 'a'])
  navigateTo({ url: '/b' })
  await finished(reLaunch, '/home')
  expect(pageList().map(({ route }) => route)).toEqual(['home', 'a', 'b'])
})

test('while the code of a page loads the user can go back; tapped again, the page opens once', async () => {
  await finished(navigateTo, '/a')
  const fail = vi.fn()
  navigateTo({ url: '/slow', fail })
  controls.raise('pressBack')
  await expect.poll(() => pageList().length).toBe(1)
  navigateTo({ url: '/late', fail })
  const opened = finished(navigateTo, '/late')
  finishLoading()
  await opened
  expect(pageList().map(({ route }) => route)).toEqual(['home', 'late'])
  expect(fail.mock.calls).toEqual([
    [{ errMsg: 'navigateTo:fail cancel' }],
    [{ errMsg: 'navigateTo:fail cancel' }],
  ])
})

test('a transparent page opens at its first call, when its code still has to load', async () => {
  await finished(navigateTo, '/message')
  expect(pageList().map(({ route }) => route)).toEqual(['home', 'message'])
})

test('a page whose code loads while the app is being locked opens after the unlock, a message never', async () => {
  const isLocked = ref(false)
  allowPages((route) => !isLocked.value || route === 'message')
  const opened = finished(navigateTo, '/private')
  const refused = new Promise((fail) => navigateTo({ url: '/secret', fail }))
  isLocked.value = true
  expect(await refused).toEqual({ errMsg: 'navigateTo:fail refused' })
  await finished(navigateTo, '/message')
  expect(pageList().map(({ route }) => route)).toEqual(['home', 'message'])
  isLocked.value = false
  navigateBack()
  await opened
  expect(pageList().map(({ route }) => route)).toEqual(['home', 'private'])
})

const look = () => [pageList().length, leftOf('a')]

async function swipeFromEdge(
  distance: number,
  check: () => unknown = () => {},
  end: 'touchEnd' | 'touchCancel' = 'touchEnd',
) {
  await drag({ x: 5, y: 300 }, { x: 5 + distance, y: 300 }, { steps: 4 })
  await pause(100)
  await check()
  await touch(end)
}

test('on iOS a swipe from the left edge moves the page, if the page allows it', async () => {
  await finished(navigateTo, '/a')
  await swipeFromEdge(80, () => expect(leftOf('a')).toBeGreaterThan(70))
  await expect.poll(look, { message: 'released too early' }).toEqual([2, 0])
  await swipeFromEdge(250, undefined, 'touchCancel')
  await expect.poll(look, { message: 'cancelled by the phone' }).toEqual([2, 0])
  await swipeFromEdge(250)
  await expect.poll(() => pageList().length).toBe(1)
  await finished(navigateTo, '/guarded')
  await swipeFromEdge(250, () => expect(leftOf('guarded')).toBe(0))
  expect(pageList()).toHaveLength(2)
})

test('a swiped page returns to its place if another page or a question has opened above it', async () => {
  await finished(navigateTo, '/a')
  await swipeFromEdge(250, () => finished(navigateTo, '/b'))
  await expect.poll(look).toEqual([3, 0])
  await finished(navigateBack)
  let answer: unknown
  await swipeFromEdge(250, async () => {
    void showModal({ title: '问题' }).then((given) => (answer = given))
    await expect.poll(() => document.body.innerText).toContain('问题')
  })
  await expect.poll(look).toEqual([2, 0])
  expect(answer).toBeUndefined()
  controls.raise('pressBack')
  await expect.poll(() => answer).toMatchObject({ cancel: true })
})
