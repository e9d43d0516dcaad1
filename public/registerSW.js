// The phone shell brings the app's files itself: a service worker would only serve older ones there.
if ('serviceWorker' in navigator && !window.Capacitor?.isNativePlatform?.()) {
  let retryAfterMs = 30_000
  const register = () =>
    navigator.serviceWorker
      .register('/sw.js')
      .then(retryFirstInstallation)
      .catch((error) => console.warn('No service worker:', error))
  // One file that broke off ends it, and a bad line may never be told of as lost.
  const retryFirstInstallation = (registration) => {
    registration.installing?.addEventListener('statechange', ({ target }) => {
      if (target.state !== 'redundant' || registration.active) return
      setTimeout(register, retryAfterMs)
      retryAfterMs *= 2
    })
  }
  window.addEventListener('load', register)
  // A line that broke while the app's files were fetched left none of them for the basement.
  window.addEventListener('online', register)
}
