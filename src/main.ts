import '@/utils/silence-log'
import '@chinese-fonts/dymh/dist/DouyinSansBold/result.css'
import '@/kit/stand-ins'
import './pages'
import { createApp } from 'vue'
import { initAppChannel } from '@/config/env'
import { runApp } from '@/kit/app'
import { createStores } from '@/store'
import { useEncryptionStore } from '@/store/modules/encryption'
import { useSafeVaultStore } from '@/store/modules/safe-vault'
import { useUserStore } from '@/store/modules/user'
import { setupGlobalErrorHandler } from '@/utils/global-error'
import { setupRequest } from '@/utils/init'
import { installToastFilter, trackNavigations } from '@/utils/interceptors'
import App from './App.vue'

// Don't change this order: each step needs the ones before it, and the App needs all of them.
installToastFilter()
initAppChannel()

const app = createApp(App)
app.use(createStores())

trackNavigations()
setupGlobalErrorHandler(app)
setupRequest({ user: useUserStore(), encryption: useEncryptionStore(), vault: useSafeVaultStore() })

void runApp(app, '/pages/launch/index')
