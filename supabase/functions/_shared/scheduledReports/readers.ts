import { createServiceClient, unwrap } from '../clients.ts'
import { composeReport, type ReportContent } from './content.ts'
import type { ReportPeriod } from './period.ts'
import type { ScheduleRow } from './schedule.ts'
import { createReportSource } from './source.ts'

/** Recipients who read the same. */
export interface Readers {
  addresses: string[]
  content: ReportContent
}

/** Clients read of the shifts for them, the agency's own people of all. */
export async function composeForReaders(
  schedule: ScheduleRow,
  period: ReportPeriod,
  recipients: string[],
): Promise<[Readers, ...Readers[]]> {
  const client = createServiceClient()
  const source = createReportSource(client, schedule, period)
  const content = await composeReport(schedule.report_type, { source, period })
  if (!source.hasLeftOut()) return [{ addresses: recipients, content }]
  const scope = 'Shifts at these sites for other clients are not in this report.'
  const forClients = { ...content, summary: `${scope} ${content.summary}` }
  const known: string[] = unwrap(
    await client.rpc('list_member_addresses', { p_organization_id: schedule.organization_id }),
  )
  const members = recipients.filter((address) => known.includes(address))
  const clients = recipients.filter((address) => !known.includes(address))
  if (members.length === 0) return [{ addresses: clients, content: forClients }]
  const whole = createReportSource(client, schedule, period, false)
  return [
    { addresses: members, content: await composeReport(schedule.report_type, { source: whole, period }) },
    ...(clients.length > 0 ? [{ addresses: clients, content: forClients }] : []),
  ]
}
