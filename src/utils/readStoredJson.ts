import { createLogger } from '../config/logger'

const logger = createLogger('Storage')

/** A value of local storage, or the fallback when there is none. One that cannot be read is removed. */
export function readStoredJson<Value>(key: string, fallback: Value): Value {
  const text = localStorage.getItem(key)
  if (text === null) return fallback
  try {
    return JSON.parse(text)
  } catch {
    logger.warn(`Removed the unreadable value of "${key}"`)
    localStorage.removeItem(key)
    return fallback
  }
}
