/** Also shown to heirs. */
export { default as KeyDayPane } from './components/key-day-v3/index.vue'
