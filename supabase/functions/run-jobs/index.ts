import { wait } from '../../../src/utils/wait.ts'
import { answerPost } from '../_shared/answers.ts'
import { requireServiceKey } from '../_shared/caller.ts'
import { createServiceClient, unwrap } from '../_shared/clients.ts'
import { planBrokenDelivery } from '../_shared/scheduledReports/delivery.ts'
import type { ScheduleRow } from '../_shared/scheduledReports/schedule.ts'

/** The platform ends functions that run for minutes; what is still due then waits for the next run. */
const MAX_SENDING_MS = 60_000
/** After a failure, which may be one of the platform. */
const PAUSE_MS = 1000

// Called every few minutes by a timer. The database does what it can alone; `run-task` writes and sends the rest.
Deno.serve(
  answerPost(async (_, request) => {
    requireServiceKey(request)
    const client = createServiceClient()
    const keeping = runApart('keep_reports')
    const jobs = [
      runApart('send_alerts'),
      client.rpc('run_jobs').then(unwrap<object>),
      client.rpc('clean_organizations').then(unwrap<number>),
      keeping,
      // They tell also what was looked up about a watch that has just ended.
      Promise.allSettled([keeping]).then(sendDueReports),
      appointOperators(),
    ] as const
    // One that fails is told of only when the others are done.
    await Promise.allSettled(jobs)
    const [sent_alert_messages, counts, cleaned_organizations, written_reports, sent_reports] = await Promise.all(jobs)
    return { ...counts, sent_alert_messages, cleaned_organizations, written_reports, sent_reports }
  }),
)

/** The setting names the first operators: nobody else could appoint them. Taking an address out takes no right away. */
async function appointOperators(): Promise<void> {
  const addresses = Deno.env.get('SUPER_ADMIN_EMAILS')?.toLowerCase().split(',') ?? []
  const emails = addresses.map((address) => address.trim()).filter(Boolean)
  if (emails.length > 0) unwrap(await createServiceClient().rpc('appoint_operators', { p_emails: emails }))
}

async function runApart(task: string): Promise<number> {
  const { data, error } = await createServiceClient().functions.invoke('run-task', { body: { task } })
  if (error) throw error
  return data.done
}

/**
 * Each in a call of its own: the platform allows two seconds of computing, which a few long reports take, and then stops the
 * call in the middle of one. The next has them for itself; a report that takes longer goes out without its PDF, which takes
 * most of the time.
 */
async function sendDueReports(): Promise<number> {
  const client = createServiceClient()
  const deadline = Date.now() + MAX_SENDING_MS
  let sent = 0
  while (Date.now() < deadline) {
    const [due]: ScheduleRow[] = unwrap(await client.rpc('claim_due_reports', { p_limit: 1 }))
    if (!due) break
    const status =
      (await sendReport(due)) ?? (await sendReport(due)) ?? (await sendReport({ ...due, include_pdf: false }))
    if (!status) await planBrokenDelivery(due)
    else if (status !== 'failed') sent++
  }
  return sent
}

/** Resolves to how the delivery went, or to null when its call broke. */
async function sendReport(report: ScheduleRow): Promise<string | null> {
  const { functions } = createServiceClient()
  const { data, error } = await functions.invoke('run-task', { body: { task: 'send_report', report } })
  if (!error) return data.status
  console.error('A scheduled report broke its call', error)
  await wait(PAUSE_MS)
  return null
}
