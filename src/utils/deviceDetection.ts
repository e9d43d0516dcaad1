interface NativeBridge {
  isNativePlatform?: () => boolean
}

/** Whether the app runs inside the native phone shell, which puts its bridge on the page before any script. */
export function isNativeApp(): boolean {
  try {
    const { Capacitor } = globalThis as { Capacitor?: NativeBridge }
    return Capacitor?.isNativePlatform?.() ?? false
  } catch {
    return false
  }
}

export function isAndroidDevice(): boolean {
  return typeof window !== 'undefined' && /android/i.test(window.navigator.userAgent)
}
