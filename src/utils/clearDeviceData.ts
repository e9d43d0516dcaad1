/** What an officer has recorded and the backend may not have yet. */
const UNSENT_WORK_PREFIXES = [
  'tq_offline_queue',
  'tq_offline_dead_letter',
  'tq_offline_logs',
  'tq_offline_path_',
  'tq_path_',
  'tq_patrol_walk:',
  'tq_end_shift_handoff_draft:',
  'tq_pending_shift_reports',
  'tq_local_shift_report_backups',
]

/** Removes what the app keeps on this device about the person who leaves it, except unsent work. */
export function clearDeviceData(): void {
  for (const key of Object.keys(localStorage)) {
    const isUnsentWork = UNSENT_WORK_PREFIXES.some((prefix) => key.startsWith(prefix))
    if (key.startsWith('tq_') && !isUnsentWork) localStorage.removeItem(key)
  }
}
