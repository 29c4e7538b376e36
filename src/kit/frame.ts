/** On a wide window the app stands in a phone of its own, so that lengths, touches and layers are those of a phone. */
const WIDEST_PHONE = 600

export function showPhoneFrame(): boolean {
  if (window.self !== window.top || innerWidth <= WIDEST_PHONE) return false
  const phone = document.createElement('iframe')
  phone.className = 'desk-phone'
  phone.title = document.title
  phone.allow = 'camera; microphone; geolocation; clipboard-read; clipboard-write;'
  phone.src = location.href
  document.getElementById('splash')?.remove()
  document.body.classList.add('is-desk')
  document.body.replaceChildren(phone)
  return true
}
