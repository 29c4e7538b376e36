/** The home page's tab "我的". */
export { default } from './index.vue'
