import { info } from '../system'

/** Modules that return the advertising identifier. Each has one of these methods, which calls back or returns it. */
export type IdentifierModule = Partial<
  Record<'getOAID' | 'getOaid' | 'getOaId' | 'getDeviceOAID', (answer: (value: unknown) => void) => unknown>
>

declare module '../plugins' {
  interface Plugins {
    VarnelDeviceModule: IdentifierModule
    UniOAIDModule: IdentifierModule
    UniDeviceInfoModule: IdentifierModule
  }
}

export const deviceModule = (): IdentifierModule => ({
  getOAID: (answer) => answer({ oaid: info().deviceId }),
})
