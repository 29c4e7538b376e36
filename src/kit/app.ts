import { type App, onBeforeMount } from 'vue'
import { controlled, offerRaise } from './controls'
import { shielded } from './errors'
import { areLayersAllowed, closeTopLayer } from './layers'
import { rest } from './one-window'
import { navigateBack, navigateTo, openEntryPage } from './pages/navigation'
import { listed, topPage } from './pages/stack'
import { storageWritten } from './storage'
import { platform } from './system'

/** What every page can reach. Keys are wrapped in double underscores. */
export const globalData: Record<string, unknown> = {}

type Listener = () => void
const shows = new Set<Listener>()
const hides = new Set<Listener>()
const exits = new Set<Listener>()
const pauses = new Set<Listener>()
const resumes = new Set<Listener>()
const listen = (set: Set<Listener>) => (listener: Listener) => {
  set.add(listener)
  return () => void set.delete(listener)
}
const tell = (set: Set<Listener>) => set.forEach((listener) => shielded(listener))

/** Before the App mounts, while no page is open. */
export const onAppLaunch = (launch: Listener): void => onBeforeMount(launch)
export const onAppShow = listen(shows)
export const onAppHide = listen(hides)
export const onAppExit = listen(exits)
/** Some phones tell of a pause besides hide and show, before or after them. */
export const onRuntimePause = listen(pauses)
export const onRuntimeResume = listen(resumes)

let isInFront = false

function toFront(): void {
  if (isInFront) return
  isInFront = true
  tell(shows)
  topPage()?.show()
  tell(resumes)
}

function toBack(): void {
  if (!isInFront) return
  isInFront = false
  tell(pauses)
  tell(hides)
  topPage()?.hide()
}

/** Mounts the App with an empty page list; its first show comes before the entry page loads. */
export async function runApp(app: App, entryPage: string): Promise<void> {
  app.mount('#app')
  await openEntryPage(entryPage, () => {
    isInFront = true
    tell(shows)
  })
  document.addEventListener('visibilitychange', () => (document.hidden ? toBack() : toFront()))
  window.addEventListener('pagehide', () => tell(exits))
  listenToBackKey()
}

let visits = 0

/** A system screen that takes the whole phone: the app is in the background until the last of them has closed. */
export async function whileAway<T>(visit: () => Promise<T>): Promise<T> {
  visits++
  toBack()
  try {
    return await visit()
  } finally {
    visits--
    // Who has left the app meanwhile comes back by himself, perhaps hours later.
    if (!visits && !document.hidden) toFront()
  }
}

/** A system screen over the page alone: the app stays in front. Load it before, for it must open at once. */
export async function whileCovered<T>(visit: () => Promise<T>): Promise<T | undefined> {
  if (!areLayersAllowed()) return undefined
  const page = topPage()
  page?.hide()
  try {
    return await visit()
  } finally {
    if (page === topPage()) page?.show()
  }
}

/** The browser's back button plays the phone's back key: one entry of history is always kept in front of the app. */
function listenToBackKey(): void {
  const arm = () => {
    if (history.state !== 'app') history.pushState('app', '')
  }
  arm()
  window.addEventListener('popstate', () => {
    if (pressBack()) arm()
    else history.back()
  })
  // Where nothing lay behind the app, leaving it has led nowhere.
  window.addEventListener('pointerdown', arm, { capture: true })
}

/** False when the app is to be left. */
function pressBack(): boolean {
  if (closeTopLayer()) return true
  const top = topPage()
  if (!top) return false
  if (platform() === 'ios' && top.popGesture.value === 'none') return true
  if (listed.length > 1) {
    navigateBack({ source: 'system' })
    return true
  }
  if (top.blocksBack('system')) return true
  if (!top.window.backQuits) return false
  quit()
  return true
}

/** The whole program anew, once everything written is safe. */
export const restart = controlled('app.restart', (): void => {
  void storageWritten().then(() => location.reload())
})

export const quit = controlled('app.quit', (): void => {
  void storageWritten().then(() => {
    window.close()
    // A browser keeps the windows that no script has opened.
    rest('Mivra 已关闭，轻触重新打开')
  })
})

/** The picture that covers the start; it never goes by itself. */
export const closeSplash = controlled('app.closeSplash', (): void => {
  const splash = document.getElementById('splash')
  if (!splash || splash.classList.contains('is-closing')) return
  splash.classList.add('is-closing')
  setTimeout(() => splash.remove(), 250)
})

export const openUrl = controlled('app.openUrl', (address: string): void => {
  window.open(address, '_blank', 'noopener')
})

offerRaise('openPage', (url) => navigateTo({ url: String(url) }))
offerRaise('hideApp', toBack)
offerRaise('showApp', toFront)
offerRaise('pressBack', () => void (pressBack() || toBack()))
