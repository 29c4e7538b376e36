import { silencePlainLines } from '@/kit/log'
import { isAppOrWebPage } from './engine'

silencePlainLines(isAppOrWebPage)
