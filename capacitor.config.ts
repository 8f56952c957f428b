// What Capacitor's own commands read. Name and id stand among the settings of the build.
import { settings } from './scripts/phoneNames'

export default {
  appId: settings.appIdentifierAndroid,
  appName: settings.appName,
  webDir: 'dist-device',
  server: { androidScheme: 'https' },
  zoomEnabled: true,
  plugins: { Keyboard: { resize: 'native' } },
}
