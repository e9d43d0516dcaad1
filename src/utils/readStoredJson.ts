import { createLogger } from '../config/logger'

const logger = createLogger('Storage')

/**
 * A list or record of local storage, or the fallback when there is none. What cannot be read, or is no such thing, is
 * removed: it would stop every start of the app.
 */
export function readStoredJson<Value extends object>(key: string, fallback: Value): Value {
  const text = localStorage.getItem(key)
  if (text === null) return fallback
  try {
    const value: unknown = JSON.parse(text)
    if (isObject(value) && Array.isArray(value) === Array.isArray(fallback))
      return (Array.isArray(value) ? value.filter(isObject) : value) as Value
  } catch {}
  logger.warn(`Removed the unreadable value of "${key}"`)
  localStorage.removeItem(key)
  return fallback
}

function isObject(value: unknown): value is object {
  return typeof value === 'object' && value !== null
}
