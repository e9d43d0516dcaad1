import { existsSync, readFileSync } from 'node:fs'
import { WebSocket } from 'ws'
import type { ScheduleRow } from '../../supabase/functions/_shared/scheduledReports/schedule.ts'

// Builds one scheduled report in a process of its own, as the platform does, and tells what it computed for.
Object.assign(globalThis, { WebSocket, Deno: { env: { get: (name: string) => process.env[name] } } })
const { deliverScheduledReport } = await import('../../supabase/functions/_shared/scheduledReports/delivery.ts')

process.once('message', async (schedule: ScheduleRow) => {
  const before = readComputingMs()
  const { error } = await deliverScheduledReport(schedule, null)
  process.send?.({ error, computingMs: readComputingMs() - before })
  process.disconnect()
})
process.send?.('ready')

/** The platform counts the function's own thread, without those that compile and clean up for it. Only Linux tells it. */
function readComputingMs(): number {
  const ownThread = `/proc/self/task/${process.pid}/schedstat`
  if (existsSync(ownThread)) return Number(readFileSync(ownThread, 'utf8').split(' ')[0]) / 1e6
  const { user, system } = process.cpuUsage()
  return (user + system) / 1000
}
