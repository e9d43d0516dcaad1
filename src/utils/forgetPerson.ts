/** What of a person stays on the device after the sign-out: only what nobody else has yet, and the device's own settings. */
import { createLogger } from '../config/logger'
import {
  AGREED_INVITE_KEY,
  INVITE_CONFIRMATION_PENDING_KEY,
  INVITE_SIGNUP_SUCCESS_KEY,
  PENDING_AGENCY_NAME_KEY,
  STORAGE_KEYS,
} from '../config/storageKeys'

const logger = createLogger('Auth')

/** Of each key's beginning. What was recorded waits for its author; a running patrol goes on where it stood. */
const UNSENT_WORK = [
  'tq_offline_',
  'tq_path_',
  'tq_last_path_save:',
  'tq_patrol_walk:',
  'tq_patrol_here',
  'tq_end_shift_handoff_draft:',
  'tq_acknowledged_handoff_link:',
  'tq_pending_shift_reports',
]
const DEVICE_SETTINGS = [
  'tq_theme',
  'tq_haptics_enabled',
  'tq_km',
  'tq_clock',
  'tq_push_',
  STORAGE_KEYS.DOWNLOAD_BANNER_DISMISSED,
  'tq_deserted_since',
  'tq_leaving',
  'tq_sign_out_reason',
  AGREED_INVITE_KEY,
  // Without a backend, these are the backend.
  'tq_users_mock',
  STORAGE_KEYS.SITES,
  'tq_mock_',
]
/** Of the tab: how it was loaded, and on which way into the app somebody is. */
const TAB_STATE = [
  'tq_splash_shown',
  'tq_chunk_reload_',
  'tq-native-',
  'tq_return_address',
  INVITE_SIGNUP_SUCCESS_KEY,
  INVITE_CONFIRMATION_PENDING_KEY,
  PENDING_AGENCY_NAME_KEY,
]

/** For this tab; each open one clears its own. */
export function forgetInTab(): void {
  removeOthers(sessionStorage, TAB_STATE, '')
}

export function forgetOnDevice(): void {
  removeOthers(localStorage, [...UNSENT_WORK, ...DEVICE_SETTINGS], 'tq_')
  try {
    // What a sheet held while the phone's camera was open, and its photos.
    indexedDB.deleteDatabase('tq_photo_sheet')
    indexedDB.deleteDatabase('tq_sheet_files')
    // The maps that the person looked at.
    navigator.serviceWorker?.controller?.postMessage('forget')
  } catch (error) {
    logger.warn('Not everything could be removed from the device', error)
  }
}

function removeOthers(storage: Storage, kept: string[], prefix: string): void {
  for (const key of Object.keys(storage)) {
    if (key.startsWith(prefix) && !kept.some((beginning) => key.startsWith(beginning))) storage.removeItem(key)
  }
}
