import { openStorage } from '@/kit/storage'
import '@/styles/base.css'

await openStorage()
