import { BUILD_SETTINGS, OPTIONAL_ENV_VARS, REQUIRED_ENV_VARS } from './buildSettings'
import { createLogger } from './logger'

const logger = createLogger('EnvValidation')

export interface EnvValidationResult {
  valid: boolean
  missing: string[]
}

/** Reports missing build settings on the console; the app starts in either case. */
export function validateEnvironment(): EnvValidationResult {
  const missing = REQUIRED_ENV_VARS.filter((name) => !BUILD_SETTINGS[name])
  for (const name of missing) logger.error(`Missing required environment variable: ${name}`)
  for (const name of OPTIONAL_ENV_VARS) {
    if (BUILD_SETTINGS[name]) continue
    logger.warn(`Missing optional environment variable: ${name} — related features may not work`)
  }
  if (missing.length > 0) {
    logger.error(`${missing.length} required environment variable(s) missing: ${missing.join(', ')}`)
  }
  return { valid: missing.length === 0, missing }
}
