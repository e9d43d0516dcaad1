import { createLogger } from '../config/logger'
import type { GuardDashboardStats } from '../types/guardDashboard'
import type { User } from '../types/user'
import { readStoredJson } from '../utils/readStoredJson'
import { roundAverage } from '../utils/reports/compliance'
import { roundToTenth } from '../utils/reports/shiftCoverage'
import { answerSoon, readAnswer } from './backend/backendAnswers'
import { backendClient, requireBackendClient } from './backendClient'

const logger = createLogger('GuardDashboard')

type Totals = Omit<GuardDashboardStats, 'guardStatus'>

interface TotalsRow {
  total_shifts: number | null
  total_hours: number | null
  last_shift_at: string | null
  avg_compliance: number | null
  /** Not in older databases. */
  rated_shifts?: number
}

interface ReportFigures {
  created_at: string | null
  duration_hours: number | null
  compliance_score: number | null
}

export interface GuardDashboardData {
  stats: GuardDashboardStats
  /** False in an app without a backend: then nobody knows better than this device whether a patrol runs. */
  isStatusKnown: boolean
}

const STATUS_LABELS: Record<string, GuardDashboardStats['guardStatus']> = {
  ON_PATROL: 'On Patrol',
  OFF_DUTY: 'Off Duty',
  IDLE: 'Idle',
  INCIDENT: 'Incident',
}
const NO_SHIFTS: Totals = { totalShifts: 0, totalHours: 0, lastShiftDate: null, avgCompliance: 100 }

/** The officer's figures and what the backend says of their patrol. A dead line counts as a failure soon. */
export async function loadGuardDashboardData(user: Pick<User, 'id' | 'organizationId'>): Promise<GuardDashboardData> {
  if (!backendClient) return { stats: { ...NO_SHIFTS, guardStatus: 'Off Duty' }, isStatusKnown: false }
  return answerSoon(readDashboard(user.id, user.organizationId))
}

async function readDashboard(userId: string, organizationId: string | undefined): Promise<GuardDashboardData> {
  const [guardStatus, row] = await Promise.all([
    readGuardStatus(userId, organizationId),
    organizationId ? readTotals(userId, organizationId) : null,
  ])
  const totals = row ? toTotals(row) : await aggregateShiftReportStats(userId, organizationId)
  return { stats: { ...totals, guardStatus }, isStatusKnown: true }
}

async function readGuardStatus(userId: string, organizationId: string | undefined) {
  const query = requireBackendClient().from('guards').select('status').eq('user_id', userId)
  const own = organizationId ? query.or(`organization_id.eq.${organizationId},organization_id.is.null`) : query
  const guard = await readAnswer<{ status: string } | null>(own.maybeSingle())
  return STATUS_LABELS[guard?.status ?? ''] ?? 'Off Duty'
}

async function readTotals(userId: string, organizationId: string): Promise<TotalsRow | null> {
  const parameters = { p_guard_id: userId, p_org_id: organizationId }
  try {
    const rows = await readAnswer(requireBackendClient().rpc('get_guard_dashboard_stats', parameters))
    return ([rows].flat()[0] as TotalsRow | undefined) ?? null
  } catch (error) {
    logger.warn('Falling back to direct shift report aggregation for dashboard stats', error)
    return null
  }
}

function toTotals(row: TotalsRow): Totals {
  return {
    totalShifts: row.total_shifts ?? 0,
    totalHours: roundToTenth(Number(row.total_hours ?? 0)),
    lastShiftDate: row.last_shift_at ? Date.parse(row.last_shift_at) : null,
    avgCompliance: roundAverage(Number(row.avg_compliance ?? 100)),
    ratedShifts: row.rated_shifts,
  }
}

async function aggregateShiftReportStats(userId: string, organizationId: string | undefined): Promise<Totals> {
  const query = requireBackendClient()
    .from('shift_reports')
    .select('id, created_at, duration_hours, compliance_score')
    .eq('guard_id', userId)
  const own = organizationId ? query.eq('organization_id', organizationId) : query
  const reports = await readAnswer<ReportFigures[]>(own.order('created_at', { ascending: false }))
  const [newest] = reports
  if (!newest) return NO_SHIFTS
  const scores = reports.map((report) => report.compliance_score ?? 0).filter((score) => score > 0)
  return {
    totalShifts: reports.length,
    totalHours: roundToTenth(sum(reports.map((report) => report.duration_hours ?? 0))),
    lastShiftDate: newest.created_at ? Date.parse(newest.created_at) : null,
    avgCompliance: scores.length > 0 ? Math.round(sum(scores) / scores.length) : 100,
  }
}

const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0)

/** What the home showed last on this device, for an opening without a network. */
export interface GuardDashboardMemory {
  stats?: GuardDashboardStats
  /** When the figures came (ms). */
  loadedAt?: number
  organizationName?: string
}

const memoryKey = (userId: string) => `tq_guard_dashboard:${userId}`

export function recallGuardDashboard(userId: string): GuardDashboardMemory {
  return readStoredJson<GuardDashboardMemory>(memoryKey(userId), {})
}

export function rememberGuardDashboard(userId: string, changes: GuardDashboardMemory): void {
  try {
    localStorage.setItem(memoryKey(userId), JSON.stringify({ ...recallGuardDashboard(userId), ...changes }))
  } catch (error) {
    logger.warn('The device has no room for the last figures', error)
  }
}
