import type { IdentifierModule } from '@contract/shell'
import { info } from '../system'

export const deviceModule = (): IdentifierModule => ({
  getOAID: (answer) => answer({ oaid: info().deviceId }),
})
