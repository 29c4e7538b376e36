import { getCurrentInstance, inject, onBeforeMount, onBeforeUnmount, type Ref } from 'vue'
import type { EventChannel } from './channel'
import { type BackSource, PAGE, type Page } from './stack'

/** The page that the component being set up belongs to. */
function usePage(): Page {
  const page = getCurrentInstance() && inject(PAGE, undefined)
  if (!page) throw new Error('A page hook was called outside the set-up of a page')
  return page
}

function hook<K extends keyof Page['hooks']>(name: K) {
  type Call = Page['hooks'][K] extends Set<infer C> ? C : never
  return (call: Call): void => {
    const page = usePage()
    const calls = page.hooks[name] as Set<Call>
    calls.add(call)
    // A component that goes before its page takes its hooks along; one that goes with the page still hears unload.
    onBeforeUnmount(() => {
      if (!page.isClosed) calls.delete(call)
    })
  }
}

/** Once, before the page mounts, with the query as it stands in the address. */
export function onLoad(call: (query: Readonly<Record<string, string>>) => void): void {
  const page = usePage()
  onBeforeMount(() => call(page.query))
}
export const onShow = hook('show')
export const onReady = hook('ready')
export const onHide = hook('hide')
export const onUnload = hook('unload')
/** Asked for the back key or gesture ("system") and for every back that the app starts ("app"); true: the page stays. */
export const onBackPress: (call: (source: BackSource) => boolean | void) => void = hook('back')

/** This page's end of the channel to the page that opened it. */
export const useOpenerChannel = (): EventChannel => usePage().opener

/** Whether iOS's swipe from the left edge closes this page; the page may change it at any time. */
export const usePopGesture = (): Ref<'close' | 'none'> => usePage().popGesture
