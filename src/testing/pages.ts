import { createPinia } from 'pinia'
import { type Component, createApp, defineComponent, h } from 'vue'
import { runApp } from '@/kit/app'
import { controls } from '@/kit/controls'
import { defineRoutes, pageList, reLaunch } from '@/kit/pages'
import PageStack from '@/kit/pages/PageStack.vue'
import { pause } from '@/kit/pause'
import { NO_ANSWER, type RequestConfig, setConfig } from '@/utils/request'

/** Fake service; set `answers` in each test. */
export const service = {
  /**
   * Answers by the last part of the path. A missing one is an error, a promise answers later, a function is called each
   * time.
   */
  answers: {} as Record<string, unknown>,
  /** As an answer: it is lost on the way, so that the service may have acted. */
  LOST: Symbol('lost'),
  /** As an answer: what is asked for was deleted. */
  GONE: Symbol('gone'),
  /** As an answer: the service doesn't know the session. */
  SIGNED_OUT: Symbol('signed out'),
  delay: 0,
  calls: [] as string[],
  /** The last one of each call. */
  requests: {} as Record<string, unknown>,
}

/** Makes all calls go to `service`. */
export function startService(): void {
  // All calls are answered here, so that nothing else is needed.
  setConfig({
    async mockAdapter(url, body) {
      const name = url.split('/').pop()!
      service.calls.push(name)
      service.requests[name] = body
      await pause(service.delay)
      const answer = service.answers[name]
      const data = await (typeof answer === 'function' ? answer() : answer)
      if (data === service.LOST) return { code: NO_ANSWER, message: '' }
      if (data === service.GONE) return { code: 404, message: '' }
      if (data === service.SIGNED_OUT) return { code: 401, message: '' }
      return data ? { code: 200, data } : { code: 500, message: '服务异常' }
    },
    getSession: () => 0,
    getInheritToken: () => '',
    showToast() {},
  } as Partial<RequestConfig> as RequestConfig)
}

/** Starts these pages plus empty ones for `elsewhere`; opens the first empty one. */
export async function runPages(pages: Record<string, Component>, elsewhere: string[]): Promise<void> {
  const empty = defineComponent(() => () => h('p'))
  const routes = { ...Object.fromEntries(elsewhere.map((route) => [route, empty])), ...pages }
  defineRoutes(
    Object.fromEntries(
      Object.entries(routes).map(([route, page]) => [route, { window: {}, load: async () => page }]),
    ),
  )
  startService()
  document.body.innerHTML = '<div id="app"></div>'
  await runApp(createApp(() => h(PageStack)).use(createPinia()), `/${elsewhere[0]}`)
}

export const open = (url: string) => new Promise<void>((complete) => reLaunch({ url, complete }))
export const currentRoute = () => pageList().at(-1)?.route
export const toasts = () => controls.records('toast').map(({ name }) => name)

export const tap = (text: string) =>
  [...document.querySelectorAll('button')].find((button) => button.textContent?.trim() === text)?.click()

export async function type(text: string): Promise<void> {
  const field = document.querySelector('input')!
  field.value = text
  field.dispatchEvent(new InputEvent('input'))
  await pause(0)
}
