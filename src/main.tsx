// The order of these imports is the order of start-up: each module comes into being when it is loaded.
import './config/storageFallback'
import './config/constants'
import './services/backendClient'
import './services/cacheService'
import './index.css'
import { createRoot } from 'react-dom/client'
import { AppRoot } from './components/shell/AppRoot'
import { preloadFirstScreen } from './components/shell/screens'
import { keepDoubleClicksTogether } from './components/ui/doubleClicks'
import { validateEnvironment } from './config/validateEnvironment'
import { startNativeShell } from './services/device/nativeStartup'
import { installGlobalErrorHandlers } from './services/monitoring/globalErrorHandler'
import { startMonitoring } from './services/monitoringService'

// Browsers remember where in the code a request or a note on the console began. In the module's own body, they would read
// all of its code a second time for that.
queueMicrotask(start)

function start(): void {
  const environment = validateEnvironment()
  if (!environment.valid) {
    console.error(
      `[STARTUP] Missing required env vars: ${environment.missing.join(', ')}. App will run in mock/offline mode.`,
    )
  }
  startMonitoring()
  installGlobalErrorHandlers()
  keepDoubleClicksTogether()

  const rootElement = document.getElementById('root')
  if (!rootElement) throw new Error('Could not find root element to mount to')
  const root = createRoot(rootElement)
  void preloadFirstScreen(window.location.pathname).then(() => {
    root.render(<AppRoot />)
    startNativeShell()
  })
}
