import { type App, onBeforeMount, ref } from 'vue'
import { controlled, registerTestEvent } from './controls'
import { runAndReport } from './errors'
import { areLayersAllowed, closeTopLayer } from './layers'
import { stopUntilTouched } from './one-window'
import { navigateBack, navigateTo, openEntryPage } from './pages/navigation'
import { listed, setAppHidden, showTopPage, topPage } from './pages/stack'
import { storageWritten } from './storage'
import { forbidScreenshots, platform } from './system'

type Listener = () => void
const shows = new Set<Listener>()
const hides = new Set<Listener>()
const exits = new Set<Listener>()
const listen = (set: Set<Listener>) => (listener: Listener) => {
  set.add(listener)
  return () => void set.delete(listener)
}
const callAll = (set: Set<Listener>) => set.forEach((listener) => runAndReport(listener))

/** Before the App mounts, while no page is open. */
export const onAppLaunch = (launch: Listener): void => onBeforeMount(launch)
export const onAppShow = listen(shows)
export const onAppHide = listen(hides)
export const onAppExit = listen(exits)

/** False while the user is elsewhere, also if the app was started meanwhile. */
export const isAppSeen = ref(!document.hidden)
let isInFront = false

function toFront(): void {
  isAppSeen.value = true
  if (isInFront) return
  isInFront = true
  setAppHidden(false)
  callAll(shows)
  showTopPage()
}

function toBack(): void {
  isAppSeen.value = false
  if (!isInFront) return
  isInFront = false
  callAll(hides)
  topPage()?.hide()
  setAppHidden(true)
}

/** Mounts the App while no page is open. Its first show comes before the entry page loads. */
export async function runApp(app: App, entryPage: string): Promise<void> {
  app.mount('#app')
  await openEntryPage(entryPage, () => {
    isInFront = true
    callAll(shows)
  })
  // It may have changed during the start, when nobody listened.
  isAppSeen.value = !document.hidden
  document.addEventListener('visibilitychange', () => (document.hidden ? toBack() : toFront()))
  window.addEventListener('pagehide', () => callAll(exits))
  listenToBackKey()
}

let openScreens = 0
/** Tests hide the app, but not the window. */
let isHiddenByTest = false

/** Runs what hides the app, such as a system screen. The app shows again when the last one has ended. */
export async function whileAppHidden<T>(run: () => Promise<T>): Promise<T> {
  openScreens++
  toBack()
  try {
    return await run()
  } finally {
    openScreens--
    // If the user has left the app meanwhile, it shows later, when he returns.
    if (!openScreens && !document.hidden && !isHiddenByTest) toFront()
  }
}

/**
 * Runs what hides only the page, such as a picture viewer. The app itself stays visible. Load the viewer before, so
 * that it opens at once.
 */
export async function whilePageHidden<T>(run: () => Promise<T>): Promise<T | undefined> {
  if (!areLayersAllowed()) return undefined
  const page = topPage()
  page?.hide()
  try {
    return await run()
  } finally {
    if (page === topPage()) showTopPage()
  }
}

/** An extra history entry turns the browser's back button into the phone's back key. */
function listenToBackKey(): void {
  const addBackEntry = () => {
    if (history.state !== 'app') history.pushState('app', '')
  }
  addBackEntry()
  window.addEventListener('popstate', () => {
    if (pressBack()) addBackEntry()
    else if (window.mivraShell) window.close()
    else history.back()
  })
  // If `history.back()` left nothing, add the entry again at the next touch.
  window.addEventListener('pointerdown', addBackEntry, { capture: true })
}

/** Returns false if the app should be left. */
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

/** Reloads the program after everything is written. */
export const restart = controlled('app.restart', (): void => {
  void storageWritten().then(() => {
    // The phone would go on forbidding them in the next run.
    forbidScreenshots(false)
    location.reload()
  })
})

export const quit = controlled('app.quit', (): void => {
  void storageWritten().then(() => {
    window.close()
    // A browser closes only windows that a script opened.
    stopUntilTouched('Mivra 已关闭，轻触重新打开')
  })
})

/** Removes the start picture, which stays until this is called. */
export const closeSplash = controlled('app.closeSplash', (): void => {
  const splash = document.getElementById('splash')
  if (!splash || splash.classList.contains('is-closing')) return
  splash.classList.add('is-closing')
  setTimeout(() => splash.remove(), 250)
})

export const openUrl = controlled('app.openUrl', (address: string): void => {
  window.open(address, '_blank', 'noopener')
})

registerTestEvent('openPage', (url) => navigateTo({ url: String(url) }))
function leaveInTest(): void {
  isHiddenByTest = true
  toBack()
}
registerTestEvent('hideApp', leaveInTest)
registerTestEvent('showApp', () => {
  isHiddenByTest = false
  toFront()
})
registerTestEvent('pressBack', () => {
  if (!pressBack()) leaveInTest()
})
