/** What the launch page shares with the pages of sign-in. */
export { openProtocol } from './agreement'
export { useOneClick } from './hooks/useOneClick'
