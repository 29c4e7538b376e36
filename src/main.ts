import { createPinia } from 'pinia'
import { createApp } from 'vue'
import { runApp } from '@/kit/app'
import '@chinese-fonts/dymh/dist/DouyinSansBold/result.css'
import App from './App.vue'
import './pages'

const app = createApp(App)
app.use(createPinia())
void runApp(app, '/pages/launch/index')
