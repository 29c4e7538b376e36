// Silences plain log lines on pages of the web engine. Must load first.
import { silencePlainLines } from '@/kit/log'
import { isAppOrWebPage } from './engine'

silencePlainLines(isAppOrWebPage)
