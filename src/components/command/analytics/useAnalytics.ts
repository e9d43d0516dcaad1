import { useState } from 'react'
import { MINUTE_MS } from '../../../config/constants'
import { createLogger } from '../../../config/logger'
import { useLoad } from '../../../controllers/useLoad'
import { useRenewal } from '../../../controllers/useRenewal'
import {
  fetchAnalyticsSummary,
  fetchComplianceTrends,
  fetchGuardPerformance,
  fetchHoursTracking,
  fetchIncidentHeatmap,
  fetchPatrolDurationsBySite,
} from '../../../services/analyticsService'
import type {
  AnalyticsSummary,
  ComplianceTrendPoint,
  GuardPerformanceScore,
  HoursTrackingData,
  IncidentHeatmapDay,
  SitePatrolDurationStats,
} from '../../../types/analytics'

const logger = createLogger('AnalyticsView')

const STATE_KEY = 'tq_analytics_state'
const STATE_LIFE_MS = 5 * MINUTE_MS
/** The calendar covers the same time whatever the period. */
const HEATMAP_DAYS = 90

export const PERIODS = [
  { value: '7', label: 'Last 7 days' },
  { value: '14', label: 'Last 14 days' },
  { value: '30', label: 'Last 30 days' },
  { value: '90', label: 'Last 90 days' },
] as const
export type Period = (typeof PERIODS)[number]['value']

export interface AnalyticsState {
  organizationId?: string
  summary: AnalyticsSummary
  complianceTrends: ComplianceTrendPoint[]
  patrolDurations: SitePatrolDurationStats[]
  incidentHeatmap: IncidentHeatmapDay[]
  guardPerformance: GuardPerformanceScore[]
  hoursTracking: HoursTrackingData
  timePeriod: Period
  timestamp: number
}

/** The figures of a period. Those seen a moment ago show at once, and stay when the new ones cannot be had. */
export function useAnalytics(organizationId: string | undefined) {
  const [period, setPeriod] = useState<Period>('30')
  const load = useLoad(() => loadAnalytics(period, organizationId), [period, organizationId])
  useRenewal(() => load.data && Date.now() - load.data.timestamp > STATE_LIFE_MS && load.reload())
  const figures = load.data ?? readAnalyticsState(period, organizationId)
  return { period, setPeriod, load, figures }
}

async function loadAnalytics(period: Period, organizationId: string | undefined): Promise<AnalyticsState> {
  const days = Number(period)
  const timestamp = Date.now()
  try {
    const [summary, complianceTrends, patrolDurations, guardPerformance, hoursTracking, incidentHeatmap] =
      await Promise.all([
        fetchAnalyticsSummary(days, organizationId),
        fetchComplianceTrends(days, organizationId),
        fetchPatrolDurationsBySite(days, organizationId),
        fetchGuardPerformance(days, organizationId),
        fetchHoursTracking(days, organizationId),
        fetchIncidentHeatmap(HEATMAP_DAYS, organizationId),
      ])
    const results = { summary, complianceTrends, patrolDurations, guardPerformance, hoursTracking, incidentHeatmap }
    const state = { ...results, organizationId, timePeriod: period, timestamp }
    saveAnalyticsState(state)
    return state
  } catch (error) {
    logger.error('Error loading analytics:', error)
    throw error
  }
}

export function readAnalyticsState(period: Period, organizationId?: string): AnalyticsState | null {
  try {
    const state: AnalyticsState | null = JSON.parse(sessionStorage.getItem(STATE_KEY) ?? 'null')
    const isFitting = state?.timePeriod === period && state.organizationId === organizationId
    return isFitting && Date.now() - state.timestamp <= STATE_LIFE_MS ? state : null
  } catch {
    return null
  }
}

function saveAnalyticsState(state: AnalyticsState): void {
  try {
    sessionStorage.setItem(STATE_KEY, JSON.stringify(state))
  } catch {
    // Only the next opening is slower.
  }
}
