/** Paths, models, durations and limits that several parts of the app share. */

export const LOGO_PATH = '/logo.svg'
/** A service that draws pictures from initials, which the app does better itself. */
export const PLACEHOLDER_AVATAR_DOMAIN = 'ui-avatars.com'
export const AI_VISION_MODEL_ID = 'gemini-2.5-flash'
export const AI_REPORT_MODEL_ID = 'gemini-2.5-flash'

export const MINUTE_MS = 60_000
export const HOUR_MS = 3_600_000
export const DAY_MS = 86_400_000

// How long the interface shows things.
export const TOAST_DEFAULT_DURATION_MS = 5000
export const SCAN_SUCCESS_DISPLAY_MS = 3000
export const SAVED_INDICATOR_DURATION_MS = 3000
export const RECONNECT_BANNER_DURATION_MS = 4000
export const SYNC_RESULT_BANNER_DURATION_MS = 6000
export const COPY_FEEDBACK_DURATION_MS = 2000
export const ALERT_POPUP_DURATION_MS = 8000

// Time limits of requests.
export const PROFILE_FETCH_TIMEOUT_MS = 10_000
export const SUPER_ADMIN_CHECK_TIMEOUT_MS = 10_000

// Patrol rhythm.
export const CHECKPOINT_CHECK_INTERVAL_MS = 120_000
export const PATH_SAVE_INTERVAL_MS = 300_000
export const HEARTBEAT_INTERVAL_MS = 300_000
export const DEFAULT_CHECKPOINT_CADENCE_MIN = 60
export const MISSED_SCAN_OVERDUE_MIN = 30
export const CRITICAL_OVERDUE_MIN = 60
export const SECURITY_BREACH_OVERDUE_MIN = 90
export const SHIFT_EXTENSION_MIN = 120
export const MAX_CACHED_LOGS = 50
export const MAX_PATH_POINTS = 500

// Position and geofence, in metres. A larger accuracy value is a worse fix.
export const DEFAULT_GEOFENCE_RADIUS_M = 150
export const MIN_GEOFENCE_RADIUS_M = 50
export const MAX_GEOFENCE_RADIUS_M = 5000
export const GEOFENCE_TOLERANCE_M = 1000
export const GEOFENCE_MAX_ACCURACY_M = 200
export const GPS_MAX_ACCURACY_M = 1000
export const GPS_POOR_ACCURACY_FLAG_M = 30
export const GPS_ACCURACY_EXCELLENT_M = 10
export const GPS_ACCURACY_GOOD_M = 30
export const GPS_ACCURACY_MODERATE_M = 100
export const GPS_ACCURACY_POOR_M = 500
export const GPS_SIGNAL_LOST_REJECTIONS = 3
export const GPS_SIGNAL_LOST_MS = 120_000

export const HIGH_ACCURACY_POSITION_OPTIONS: Required<PositionOptions> = {
  enableHighAccuracy: true,
  timeout: 60_000,
  maximumAge: 0,
}
export const LOW_ACCURACY_POSITION_OPTIONS: Required<PositionOptions> = {
  enableHighAccuracy: false,
  timeout: 15_000,
  maximumAge: 30_000,
}

export const LIST_PAGE_SIZE = 10
export const MAX_STANDING_ORDERS_LENGTH = 5000
