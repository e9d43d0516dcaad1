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
  const [isSplashShown, setIsSplashShown] = useState(wantsSplash)

  const endSplash = () => {
    sessionStorage.setItem(SPLASH_SHOWN_KEY, 'true')
    setIsSplashShown(false)
  }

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
                        {isSplashShown && <SplashScreen onComplete={endSplash} />}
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

function wantsSplash(): boolean {
  return sessionStorage.getItem(SPLASH_SHOWN_KEY) !== 'true' && !isSplashFree(window.location.pathname)
}

function isSplashFree(path: string): boolean {
  return SPLASH_FREE_PATHS.some((free) => path === free || path.startsWith(`${free}/`))
}
