import { type ComponentType, type LazyExoticComponent, lazy } from 'react'
import { createLogger } from '../../config/logger'
import { getErrorMessage } from '../../utils/errors'

const logger = createLogger('LazyRetry')
const RELOAD_KEY = 'tq_chunk_reload_attempted'
const LOAD_FAILURES = ['dynamically imported module', 'Failed to fetch', 'Loading chunk', 'Loading CSS chunk']

// biome-ignore lint/suspicious/noExplicitAny: a screen may take any properties; the caller's type keeps them.
type Screen = ComponentType<any>
type ScreenModule = Record<string, unknown>

/**
 * Loads a screen's code on its first use. After a new release the old files are gone: the page then reloads
 * once, and a second failure goes to the nearest error boundary.
 */
export function lazyWithRetry<T extends Screen>(
  load: () => Promise<ScreenModule>,
  name: string,
): LazyExoticComponent<T> {
  return lazyScreen(load, name, (module) => (module.default ?? Object.values(module)[0]) as T)
}

export function lazyWithRetryNamed<Module extends ScreenModule, Name extends keyof Module & string>(
  load: () => Promise<Module>,
  exportName: Name,
): LazyExoticComponent<Extract<Module[Name], Screen>> {
  return lazyScreen(load, exportName, (module) => module[exportName] as Extract<Module[Name], Screen>)
}

function lazyScreen<Module extends ScreenModule, T extends Screen>(
  load: () => Promise<Module>,
  name: string,
  pick: (module: Module) => T,
): LazyExoticComponent<T> {
  return lazy(async () => {
    const hasReloaded = sessionStorage.getItem(RELOAD_KEY) !== null
    try {
      const module = await load()
      if (hasReloaded) sessionStorage.removeItem(RELOAD_KEY)
      return { default: pick(module) }
    } catch (error) {
      const text = getErrorMessage(error, String(error))
      logger.error(`Failed to load component ${name}:`, error)
      if (!hasReloaded && LOAD_FAILURES.some((phrase) => text.includes(phrase))) {
        logger.info(`Chunk load failed for ${name}. Attempting page reload...`)
        sessionStorage.setItem(RELOAD_KEY, 'true')
        window.location.reload()
        return { default: (() => null) as unknown as T }
      }
      if (hasReloaded) {
        logger.error(`Chunk reload did not resolve issue for ${name}. User may need to clear cache.`)
        sessionStorage.removeItem(RELOAD_KEY)
      }
      throw error
    }
  })
}
