import { getCurrentInstance, inject, onBeforeMount, onBeforeUnmount, type Ref } from 'vue'
import type { EventChannel } from './channel'
import { type BackSource, PAGE, type Page } from './stack'

/** The page of the component whose `setup` is running. */
export function usePage(): Page {
  const page = getCurrentInstance() && inject(PAGE, undefined)
  if (!page) throw new Error('A page hook was called outside the setup of a page')
  return page
}

function hook<K extends keyof Page['hooks']>(name: K) {
  type Call = Page['hooks'][K] extends Set<infer C> ? C : never
  return (call: Call): void => {
    const page = usePage()
    const calls = page.hooks[name] as Set<Call>
    calls.add(call)
    // Remove the hook when only the component unmounts; keep it when the page closes, because `unload` comes later.
    onBeforeUnmount(() => {
      if (!page.isClosed) calls.delete(call)
    })
  }
}

/** Called once before the page mounts, with the query as written in the address. */
export function onLoad(call: (query: Readonly<Record<string, string>>) => void): void {
  const page = usePage()
  onBeforeMount(() => call(page.query))
}
export const onShow = hook('show')
export const onReady = hook('ready')
export const onHide = hook('hide')
export const onUnload = hook('unload')
/**
 * Called for the back key or gesture ("system") and for a back by the app ("app"). Return true to keep the page open.
 */
export const onBackPress: (call: (source: BackSource) => boolean | void) => void = hook('back')

/** This page's end of the channel to the page that opened it. */
export const useOpenerChannel = (): EventChannel => usePage().opener

/** Whether iOS's swipe from the left edge closes this page. The page can change it at any time. */
export const usePopGesture = (): Ref<'close' | 'none'> => usePage().popGesture
