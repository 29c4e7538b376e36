import { standIn } from '../plugins'
import { animation } from './animation'
import { appInstaller } from './app-installer'
import { biometricAuth } from './biometric-auth'
import { calendarPlugin, calendarProvider } from './calendar'
import { carrierLogin } from './carrier-login'
import { confirmDialog } from './confirm-dialog'
import { crashReports } from './crash-reports'
import { deviceModule } from './device-module'
import { pictureSelector } from './picture-selector'
import { push } from './push'
import { speech } from './speech'
import { uploadEngine } from './upload-engine'

standIn('animation', animation)
standIn('picture-selector', pictureSelector)
standIn('native-upload-engine', uploadEngine)
standIn('UniConfirmDialogModule', confirmDialog)

// Simulated fingerprint, carrier, push …: left out of production builds, where a missing plugin is missing.
if (__STAND_INS__) {
  standIn('app-installer', appInstaller)
  standIn('biometric-auth', biometricAuth)
  standIn('calendar-provider', calendarProvider)
  standIn('Uni-Calendar', calendarPlugin)
  standIn('Tencent-Login', carrierLogin)
  standIn('VarnelDeviceModule', deviceModule)
  standIn('Umeng-Push', push)
  standIn('Uni-Asr', speech)
  standIn('Bugly-Crash', crashReports)
}
