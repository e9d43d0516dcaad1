// The phone shell brings the app's files itself: a service worker would only serve older ones there.
if ('serviceWorker' in navigator && !window.Capacitor?.isNativePlatform?.()) {
  const register = () =>
    navigator.serviceWorker.register('/sw.js').catch((error) => console.warn('No service worker:', error))
  window.addEventListener('load', register)
  // A line that broke while the app's files were fetched left none of them for the basement.
  window.addEventListener('online', register)
}
