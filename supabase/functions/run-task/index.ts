import { sendAlertMessages } from '../_shared/alertMessages.ts'
import { answerPost, Refusal } from '../_shared/answers.ts'
import { requireServiceKey } from '../_shared/caller.ts'
import { createServiceClient, unwrap } from '../_shared/clients.ts'
import { deliverScheduledReport } from '../_shared/scheduledReports/delivery.ts'
import type { ScheduleRow } from '../_shared/scheduledReports/schedule.ts'
import { keepReports } from '../run-jobs/reportUpkeep.ts'

// One piece of the jobs. The platform allows all calls that one instance of a function answers two seconds of computing
// together, and then stops them all: here that never stops the jobs themselves, which try again.
Deno.serve(
  answerPost(async (body, request) => {
    requireServiceKey(request)
    if (body.task === 'keep_reports') return { done: await keepReports(body.officerId) }
    if (body.task === 'send_alerts') {
      const silences = await createServiceClient().rpc('alert_silences')
      // A failure of these must not hold up the others.
      const done = await sendAlertMessages()
      unwrap(silences)
      return { done }
    }
    if (body.task === 'send_report') {
      const report = body.report as ScheduleRow
      return deliverScheduledReport(report, null, Date.parse(report.next_scheduled_at ?? ''))
    }
    throw new Refusal(400, 'There is no such task.')
  }),
)
