import { WifiOff } from 'lucide-react'
import { Suspense } from 'react'
import { DESERTED_SINCE_KEY, OFFLINE_QUEUE_KEY } from '../../config/storageKeys'
import { useIsOnline } from '../../controllers/useIsOnline'
import { classNames } from '../../utils/classNames'
import { LoadingState } from '../ui/LoadingState'
import { lazyWithRetryNamed } from '../ui/lazyWithRetry'
import { Notice } from '../ui/Notice'
import { AuthFrame } from './AuthFrame'
import { ConnectionFooter } from './ConnectionFooter'
import { GoogleButton } from './GoogleButton'
import { LoginForm } from './LoginForm'
import type { AuthScreenState } from './useAuthScreen'

// Few sign-ins need these.
const DesertedNotice = lazyWithRetryNamed(() => import('./DesertedNotice'), 'DesertedNotice')
const UnsentIncidentNotice = lazyWithRetryNamed(() => import('./UnsentIncidentNotice'), 'UnsentIncidentNotice')
const SignUpForm = lazyWithRetryNamed(() => import('./SignUpForm'), 'SignUpForm')

export function MainCard({ screen }: { screen: AuthScreenState }) {
  const { auth, invite, view, form } = screen
  const isOnline = useIsOnline()

  return (
    <AuthFrame>
      <div className="relative">
        {auth.isLoading && <LoadingState label="Authenticating..." className="absolute inset-0" />}
        {/* Kept in place, so that nothing jumps and the focus stays when the form comes back with a failure. */}
        <div
          aria-busy={auth.isLoading}
          className={classNames('flex flex-col gap-5', auth.isLoading && 'pointer-events-none opacity-0')}
        >
          {!isOnline && (
            <Notice tone="warning" icon={WifiOff} isUrgent>
              You're offline. Check your connection to sign in.
            </Notice>
          )}
          {localStorage.getItem(OFFLINE_QUEUE_KEY) && (
            <Suspense fallback={null}>
              <UnsentIncidentNotice />
            </Suspense>
          )}
          {localStorage.getItem(DESERTED_SINCE_KEY) && (
            <Suspense fallback={null}>
              <DesertedNotice />
            </Suspense>
          )}
          {view === 'LOGIN' ? (
            <LoginForm screen={screen} />
          ) : (
            <Suspense fallback={<LoadingState label="Loading..." />}>
              <SignUpForm screen={screen} />
            </Suspense>
          )}
          {(!invite.invitation || view === 'LOGIN') && (
            <>
              <div className="flex items-center gap-4 text-sm text-muted-foreground before:h-px before:flex-1 before:bg-border after:h-px after:flex-1 after:bg-border">
                Or continue with
              </div>
              <GoogleButton
                isDisabled={view === 'SIGNUP' && !form.agencyName.trim()}
                onClick={() => void screen.signInWithGoogle()}
              />
            </>
          )}
          <ConnectionFooter isConnected={auth.dbConnected} onPickDemoAccount={screen.fillDemoAccount} />
        </div>
      </div>
    </AuthFrame>
  )
}
