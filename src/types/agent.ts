import type { LogEntryType } from './log'
import type { GeoPoint, Site } from './site'

/** An assistant's answer: from the assistant itself, from its stand-in, or made on the device. */
export interface AgentReply {
  response: string
  mode: 'primary' | 'fallback' | 'local'
}

/** One stored message of the administrator's assistant. */
export interface AdminChatMessage {
  id: string
  role: 'user' | 'assistant'
  content: string
  createdAt: Date
  conversationId: string | null
}

/** The officer's situation, as the patrol knows it. */
export interface GuardAgentInput {
  site?: Partial<
    Pick<
      Site,
      'id' | 'name' | 'address' | 'clientName' | 'instructions' | 'contactName' | 'contactPhone' | 'geofenceRadius'
    >
  > & { location?: Pick<GeoPoint, 'lat' | 'lng'> }
  shift?: {
    startTime?: number
    duration?: number
    expectedEndTime?: number
    status?: 'active' | 'ending_soon' | 'overdue'
  }
  checkpoints?: {
    total?: number
    completed?: number
    pending?: number
    overdue?: number
    completionPercent?: number
    nextDueCheckpoint?: { id: string; name: string; dueInMinutes: number } | null
    recentScans?: unknown[]
  }
  checkIn?: {
    lastCheckIn?: number | null
    nextCheckInDue?: number | null
    minutesUntilDue?: number | null
    isOverdue?: boolean
    frequencyMinutes?: number
  }
  guardName?: string
  recentLogs?: { type: LogEntryType; content: string; timestamp: number; location?: Pick<GeoPoint, 'lat' | 'lng'> }[]
}
