import { type ComponentProps, type ComponentType, lazy, useState } from 'react'
import { createLogger } from '../../config/logger'
import { getErrorMessage } from '../../utils/errors'
import { MISSING_CODE_PATTERNS } from '../../utils/failureKind'

const logger = createLogger('LazyRetry')
const RELOAD_KEY = 'tq_chunk_reload_attempted'
/** For which screen that was: one around it loads well after each reload, and must not allow another. */
const RELOAD_SCREEN_KEY = 'tq_chunk_reload_screen'
const LOAD_FAILURES = [...MISSING_CODE_PATTERNS, /Failed to fetch/, /Loading (CSS )?chunk/]

// biome-ignore lint/suspicious/noExplicitAny: a screen may take any properties; the caller's type keeps them.
type Screen = ComponentType<any>
type ScreenModule = Record<string, unknown>

const failedScreens = new Set<() => void>()

/**
 * Loads a screen's code on its first use. After a new release the old files are gone: the page then reloads
 * once, and a second failure goes to the nearest error boundary.
 */
export function lazyWithRetry<T extends Screen>(load: () => Promise<ScreenModule>, name: string) {
  return lazyScreen(load, name, (module) => (module.default ?? Object.values(module)[0]) as T)
}

export function lazyWithRetryNamed<Module extends ScreenModule, Name extends keyof Module & string>(
  load: () => Promise<Module>,
  exportName: Name,
) {
  return lazyScreen(load, exportName, (module) => module[exportName] as Extract<Module[Name], Screen>)
}

/** Lets the screens whose code could not be loaded ask for it again when they are drawn next. */
export function forgetFailedScreens(): void {
  for (const forget of failedScreens) forget()
  failedScreens.clear()
}

function lazyScreen<Module extends ScreenModule, T extends Screen>(
  load: () => Promise<Module>,
  name: string,
  pick: (module: Module) => T,
) {
  const loadScreen = async () => {
    const module = await load()
    sessionStorage.removeItem(RELOAD_KEY)
    if (sessionStorage.getItem(RELOAD_SCREEN_KEY) === name) sessionStorage.removeItem(RELOAD_SCREEN_KEY)
    return pick(module)
  }
  const open = () =>
    lazy<Screen>(async () => {
      const hasReloaded =
        sessionStorage.getItem(RELOAD_KEY) !== null || sessionStorage.getItem(RELOAD_SCREEN_KEY) === name
      try {
        return { default: await loadScreen() }
      } catch (error) {
        logger.error(`Failed to load component ${name}:`, error)
        // Without a network the page itself might not come back.
        if (!hasReloaded && isLoadFailure(error) && navigator.onLine) {
          logger.info(`Chunk load failed for ${name}. Attempting page reload...`)
          sessionStorage.setItem(RELOAD_KEY, 'true')
          sessionStorage.setItem(RELOAD_SCREEN_KEY, name)
          window.location.reload()
          return { default: NOTHING }
        }
        if (hasReloaded) {
          logger.error(`Chunk reload did not resolve issue for ${name}. User may need to clear cache.`)
          sessionStorage.removeItem(RELOAD_KEY)
          sessionStorage.removeItem(RELOAD_SCREEN_KEY)
        }
        failedScreens.add(() => {
          holder.Current = open()
        })
        throw error
      }
    })
  // React keeps a failure for good, so another try needs another lazy component.
  const holder: ScreenHolder = { Current: open() }
  /** Has the screen at hand before it is drawn, which spares it the placeholder. Never rejects. */
  const preload = async () => {
    const screen = await loadScreen().catch(() => null)
    if (screen) holder.Current = screen
  }
  const draw = (properties: ComponentProps<T>) => <HeldScreen holder={holder} properties={properties} />
  return Object.assign(draw, { preload })
}

interface ScreenHolder {
  Current: Screen
}

/** Stays with the component that it began with: a change would build the screen anew. */
function HeldScreen({ holder, properties }: { holder: ScreenHolder; properties: object }) {
  const [Shown] = useState<Screen>(() => holder.Current)
  return <Shown {...properties} />
}

function isLoadFailure(error: unknown): boolean {
  const text = getErrorMessage(error, String(error))
  return LOAD_FAILURES.some((pattern) => pattern.test(text))
}

const NOTHING = () => null
