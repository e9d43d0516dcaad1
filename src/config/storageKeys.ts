/** Local-storage keys that several parts share. Stored data depend on the exact names. */
export const STORAGE_KEYS = {
  ACTIVE_SITE: 'tq_active_site',
  START_TIME: 'tq_start_time',
  SHIFT_ID: 'tq_shift_id',
  PATROL_HERE: 'tq_patrol_here',
  ADMIN_VIEW_MODE: 'tq_admin_view_mode',
  ADMIN_ALERTS: 'tq_admin_alerts',
  /** The older home of the theme choice; the theme provider moves it. */
  THEME: 'theme',
  USER: 'tq_user',
  SITES: 'tq_sites',
  /** "1" for whoever uses the device. */
  DOWNLOAD_BANNER_DISMISSED: 'tq_download_banner_dismissed',
} as const

/** The row of this device's sign-in. */
export const SESSION_ID_KEY = 'tq_session_id'
/** When an administrator's screen was signed out that nobody has signed in since (ms). */
export const DESERTED_SINCE_KEY = 'tq_deserted_since'

/** A copy of what waits to be sent, empty or not: only devices on which somebody has worked have it. */
export const OFFLINE_QUEUE_KEY = 'tq_offline_queue'

/** Set while a phone may still be known under the last person's push address. */
export const PUSH_LEAVING_KEY = 'tq_push_leaving'

/** Who can sign in without a backend, after a change to the list. */
export const MOCK_USERS_KEY = 'tq_users_mock'

export const logsStorageKey = (userId: string) => `tq_logs_${userId}`
export const pathStorageKey = (userId: string) => `tq_path_${userId}`
/** The sites at which the officer lately worked. */
export const patrolSitesKey = (userId: string) => `tq_patrol_sites:${userId}`
export const walkStorageKey = (userId: string) => `tq_patrol_walk:${userId}`
export const lastPathSaveKey = (userId: string) => `tq_last_path_save:${userId}`
/** "true" once the administrator has finished or left the tour. */
export const adminOnboardingSeenKey = (userId: string) => `tq_admin_onboarding_seen:${userId}`
/** The same for the officer and the tour of the patrol screen. */
export const guardOnboardingSeenKey = (userId: string) => `tq_guard_onboarding_seen:${userId}`

/** Session storage: when the officer was last told of leaving or reaching the site (ms). */
export const lastGeofenceAlertKey = (userId: string, siteId: string) => `last_geofence_alert_${userId}_${siteId}`

/** Session-storage flags, "true" when set: how a sign-up ended, told once by the sign-in form. */
export const INVITE_SIGNUP_SUCCESS_KEY = 'tq_invite_signup_success'
export const INVITE_CONFIRMATION_PENDING_KEY = 'tq_invite_confirmation_pending'
/** Local storage: the token of the invitation for which an account was set up here, and which is not accepted yet. */
export const AGREED_INVITE_KEY = 'tq_agreed_invite'
/** The agency that a person named before signing up with Google. */
export const PENDING_AGENCY_NAME_KEY = 'pending_agency_name'
