/** In a wide window the app runs in an iframe of phone size, so that lengths, touches and layers match a phone. */
const MAX_PHONE_WIDTH = 600

export const isInFrame = window.self !== window.top

export function showPhoneFrame(): boolean {
  if (isInFrame) {
    document.documentElement.classList.add('in-phone-frame')
    return false
  }
  if (innerWidth <= MAX_PHONE_WIDTH) return false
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
