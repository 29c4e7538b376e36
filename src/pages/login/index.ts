/** What the launch page shares with the pages of sign-in. */
export { default as DialogCard } from './parts/DialogCard.vue'
export { default as WideButton } from './parts/WideButton.vue'
export { openProtocol } from './agreement'
export { useOneClick } from './hooks/useOneClick'
