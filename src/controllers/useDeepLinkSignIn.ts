import { App } from '@capacitor/app'
import { useEffect } from 'react'
import { createLogger } from '../config/logger'
import { exchangeSignInCode } from '../services/authService'
import { getSignInCode, withoutSecrets } from '../utils/deepLink'

const logger = createLogger('App')

/** Finishes a sign-in that left the phone shell for a browser and returns by a link. */
export function useDeepLinkSignIn(): void {
  useEffect(() => {
    void App.addListener('appUrlOpen', ({ url }) => {
      logger.info('App opened with URL:', withoutSecrets(url))
      const code = getSignInCode(url)
      if (code) void exchangeSignInCode(code)
    })
    return () => void App.removeAllListeners()
  }, [])
}
