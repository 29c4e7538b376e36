/** On a wide window the app stands in a phone of its own, so that lengths, touches and layers are those of a phone. */
const WIDEST_PHONE = 600

export const isInFrame = window.self !== window.top

export function showPhoneFrame(): boolean {
  if (isInFrame) {
    document.documentElement.classList.add('in-phone-frame')
    return false
  }
  if (innerWidth <= WIDEST_PHONE) return false
  const screen = document.createElement('iframe')
  screen.title = document.title
  screen.allow = 'camera; microphone; geolocation; clipboard-read; clipboard-write'
  screen.src = location.href
  const clock = document.createElement('time')
  const tick = () => (clock.textContent = new Date().toTimeString().slice(0, 5))
  tick()
  setInterval(tick, 1000)
  const phone = document.createElement('div')
  phone.className = 'desk-phone'
  phone.append(screen, clock)
  document.body.className = 'is-desk'
  document.body.replaceChildren(phone)
  return true
}
