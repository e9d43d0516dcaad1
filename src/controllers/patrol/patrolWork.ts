import type { AgentReply } from '../../types/agent'
import type { GuardStatus } from '../../types/guard'
import type { LogEntry } from '../../types/log'
import type { ManualCheckInResult } from '../../types/patrol'
import type { GeoPoint, Site } from '../../types/site'
import type { User } from '../../types/user'
import type { usePatrolSheets } from './usePatrolSheets'

/** What the officer's actions work with: `useGuardView` puts it together and hands it to their hooks. */
export interface PatrolWork {
  user: User
  site: Site
  shiftStartTime: number
  shiftId: string
  /** The last accepted fix. */
  currentLocation: GeoPoint | null
  /** Percent. */
  batteryLevel: number | null
  addLog: (entry: LogEntry) => void
  /** Takes an entry off the screen that was stored nowhere. */
  removeLog: (entryId: string) => void
  setStatus: (status: GuardStatus) => void
  performManualCheckIn: () => Promise<ManualCheckInResult>
  askPatrolAgent: (query: string) => Promise<AgentReply>
  /** Notes the scan on the site's checkpoint, here and on the device, and begins its watch anew. */
  markCheckpointScanned: (checkpointId: string, scannedAt: number) => void
  sheets: ReturnType<typeof usePatrolSheets>
}
