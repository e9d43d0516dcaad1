import { useState } from 'react'
import { BrowserRouter } from 'react-router'
import { AuthProvider } from '../../providers/AuthProvider'
import { DataProvider } from '../../providers/DataProvider'
import { NavigationProvider } from '../../providers/NavigationProvider'
import { PatrolProvider } from '../../providers/PatrolProvider'
import { ThemeProvider } from '../../providers/ThemeProvider'
import { ToastProvider } from '../../providers/ToastProvider'
import { reportError } from '../../services/monitoringService'
import { SplashScreen } from '../ui/SplashScreen'
import { App } from './App'
import { ErrorBoundary } from './ErrorBoundary'

const SPLASH_SHOWN_KEY = 'tq_splash_shown'
const SPLASH_FREE_PATHS = ['/login', '/download', '/terms', '/privacy', '/scan', '/auth/accept-invite', '/report/share']

const report = (error: Error) => reportError(error)

export function AppRoot() {
  return (
    <BrowserRouter>
      <ThemeProvider>
        <ToastProvider>
          <ErrorBoundary onError={report}>
            <AuthProvider>
              <ErrorBoundary onError={report}>
                <DataProvider>
                  <NavigationProvider>
                    <PatrolProvider>
                      <ErrorBoundary captureRuntimeErrors onError={report}>
                        <Splash />
                        <App />
                      </ErrorBoundary>
                    </PatrolProvider>
                  </NavigationProvider>
                </DataProvider>
              </ErrorBoundary>
            </AuthProvider>
          </ErrorBoundary>
        </ToastProvider>
      </ThemeProvider>
    </BrowserRouter>
  )
}

/** Apart from the rest: its end must not draw the whole app anew. */
function Splash() {
  const [isShown, setIsShown] = useState(wantsSplash)

  const end = () => {
    sessionStorage.setItem(SPLASH_SHOWN_KEY, 'true')
    setIsShown(false)
  }
  return isShown && <SplashScreen onComplete={end} />
}

function wantsSplash(): boolean {
  return sessionStorage.getItem(SPLASH_SHOWN_KEY) !== 'true' && !isSplashFree(window.location.pathname)
}

function isSplashFree(path: string): boolean {
  return SPLASH_FREE_PATHS.some((free) => path === free || path.startsWith(`${free}/`))
}
