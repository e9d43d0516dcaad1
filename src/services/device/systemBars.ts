import { SystemBars, SystemBarsStyle } from '@capacitor/core'
import { createLogger } from '../../config/logger'

const logger = createLogger('Theme')

/** The phone's clock and battery stand on the app's own ground, but in the colour of the phone's theme unless told. */
export function matchSystemBars(isDark: boolean): void {
  const style = isDark ? SystemBarsStyle.Dark : SystemBarsStyle.Light
  SystemBars.setStyle({ style }).catch((error) => logger.warn("The phone's bars keep their colour:", error))
}
