/** Also shown to heirs. */
export { default as VaultView } from './components/vault/index.vue'
