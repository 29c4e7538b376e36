/** Used by the launch page. */
export { openProtocol } from './agreement'
export { useOneClick } from './hooks/useOneClick'
