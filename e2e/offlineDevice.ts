/** The app's services without its screens, for tests of what happens to recorded work. */
import { requireBackendClient } from '../src/services/backendClient'
import { createLogEntry } from '../src/services/logService'
import { offlineService } from '../src/services/offlineService'
import { watchPendingShiftReports } from '../src/services/reports/pendingReportWatch'
import { saveShiftReport } from '../src/services/reports/shiftReportSaving'

export interface RecordedEntry {
  id: string
  content: string
  timestamp: number
}

const device = {
  async signIn(email: string, password: string): Promise<void> {
    const { error } = await requireBackendClient().auth.signInWithPassword({ email, password })
    if (error) throw error
  },
  async signOut(): Promise<void> {
    await requireBackendClient().auth.signOut({ scope: 'local' })
  },
  /** Writes observations as a patrol does, one after another, whether or not there is a network. */
  async record(userId: string, count: number): Promise<RecordedEntry[]> {
    const entries: RecordedEntry[] = []
    for (let number = 1; number <= count; number++) {
      const entry = { id: crypto.randomUUID(), content: `Observation ${number}`, timestamp: Date.now() }
      entries.push(entry)
      const options = { occurredAt: entry.timestamp }
      await createLogEntry(userId, null, 'OBSERVATION', entry.content, null, { number }, entry.id, 'officer', options)
    }
    return entries
  },
  /** Resolves to the name of the error, if there was one. */
  saveReport(guardId: string, summary: string): Promise<string | null> {
    const report = saveShiftReport({ guardId, guardName: 'Ada', summary, durationHours: 8, status: 'COMPLETED' })
    return report.then(
      () => null,
      (error) => error.name,
    )
  },
  queue: offlineService,
}

export type Device = typeof device

watchPendingShiftReports()
Object.assign(window, { device })
