import { answerPost } from '../_shared/answers.ts'
import { requireServiceKey } from '../_shared/caller.ts'
import { createServiceClient, unwrap } from '../_shared/clients.ts'
import { deliverScheduledReport } from '../_shared/scheduledReports/delivery.ts'
import type { ScheduleRow } from '../_shared/scheduledReports/source.ts'

/** The platform ends functions that run for minutes; what is still due then waits for the next run. */
const MAX_SENDING_MS = 60_000

// Called every few minutes by a timer. The database does what it can alone; reports are built and mailed here.
Deno.serve(
  answerPost(async (_, request) => {
    requireServiceKey(request)
    const counts: object = unwrap(await createServiceClient().rpc('run_jobs'))
    return { ...counts, sent_reports: await sendDueReports() }
  }),
)

/** Takes one at a time, so that no report is lost with a run that ends early. */
async function sendDueReports(): Promise<number> {
  const client = createServiceClient()
  const deadline = Date.now() + MAX_SENDING_MS
  let sent = 0
  while (Date.now() < deadline) {
    const [due]: ScheduleRow[] = unwrap(await client.rpc('claim_due_reports', { p_limit: 1 }))
    if (!due) break
    const { status } = await deliverScheduledReport(due, null)
    if (status !== 'failed') sent++
  }
  return sent
}
