import { useEffect, useEffectEvent } from 'react'
import { createLogger } from '../config/logger'
import { useAuth } from '../providers/AuthProvider'
import { exchangeSignInCode } from '../services/authService'
import { getSignInCode, isRefusedLink, withoutSecrets } from '../utils/deepLink'
import { isNativeApp } from '../utils/deviceDetection'

const logger = createLogger('App')

/** Finishes a sign-in that left the phone shell for a browser and returns by a link. */
export function useDeepLinkSignIn(): void {
  const { currentUser, setError } = useAuth()
  const tellFailure = useEffectEvent(() => {
    if (!currentUser) setError('This link has expired or was used before. Sign in below, or ask for a new one.')
  })
  const follow = useEffectEvent(async (url: string) => {
    const code = getSignInCode(url)
    if (isRefusedLink(url) || (code && !(await exchangeSignInCode(code)))) tellFailure()
  })
  useEffect(() => {
    if (!isNativeApp()) return
    // The shell keeps the link that opened it until somebody listens.
    const listening = import('@capacitor/app').then(({ App }) =>
      App.addListener('appUrlOpen', ({ url }) => {
        logger.info('App opened with URL:', withoutSecrets(url))
        void follow(url)
      }),
    )
    return () => void listening.then((listener) => listener.remove())
  }, [])
}
