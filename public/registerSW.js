// The phone shell brings the app's files itself: a service worker would only serve older ones there.
if ('serviceWorker' in navigator && !window.Capacitor?.isNativePlatform?.()) {
  window.addEventListener('load', () => {
    navigator.serviceWorker.register('/sw.js').catch((error) => console.warn('No service worker:', error))
  })
}
