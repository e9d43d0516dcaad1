import { answerInvoke, Refusal, requireId } from '../_shared/answers.ts'
import { requireAdmin } from '../_shared/caller.ts'
import { unwrap } from '../_shared/clients.ts'
import { type Delivery, deliverScheduledReport } from '../_shared/scheduledReports/delivery.ts'
import type { ScheduleRow } from '../_shared/scheduledReports/schedule.ts'

// Sends a report at once; its schedule goes on as before.
Deno.serve(
  answerInvoke(async (body, request) => {
    const { id: userId, client } = await requireAdmin(request)
    const schedules = client.from('scheduled_reports').select('*').eq('id', requireId(body, 'scheduledReportId'))
    const schedule = unwrap(await schedules.maybeSingle<ScheduleRow>())
    if (!schedule) throw new Refusal(404, 'This scheduled report was not found.')
    const delivery = await deliverScheduledReport(schedule, userId)
    if (delivery.status === 'failed') throw new Refusal(502, delivery.error ?? 'The report could not be sent.')
    const logged = await client.rpc('log_audit_event', {
      p_organization_id: schedule.organization_id,
      p_actor_id: userId,
      p_action: 'report_mailed',
      p_resource_type: 'scheduled_report',
      p_resource_id: schedule.id,
      p_resource_name: schedule.name,
      p_metadata: { to: delivery.sent },
    })
    // The mails are out all the same.
    if (logged.error) console.error('A report sent on request was not logged', logged.error)
    return { success: true, message: describe(delivery) }
  }),
)

function describe({ sent, failed }: Delivery): string {
  const [first, ...others] = sent
  if (failed.length > 0) {
    return `Report sent to ${sent.length} of ${sent.length + failed.length} recipients. It did not reach ${failed.join(', ')}.`
  }
  return `Report sent to ${others.length === 0 ? first : `${sent.length} recipients`}.`
}
