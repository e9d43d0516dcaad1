import { formatAlertTitle } from '../../../src/utils/alertTitle.ts'
import { answerInvoke, type Body, Refusal, requireText } from '../_shared/answers.ts'
import { checkClaim, requireCaller } from '../_shared/caller.ts'
import { createServiceClient, unwrap } from '../_shared/clients.ts'
import { sendPush } from '../_shared/push.ts'

/** The organisation's switches for each kind of alert: one that is on is enough. */
const SWITCHES: Record<string, string[]> = {
  // A critical incident is an emergency, and rings once.
  admin_alert_emergency: ['notifyOnEmergency', 'notifyOnCriticalIncident'],
  admin_alert_high_incident: ['notifyOnHighIncident'],
  admin_alert_guard_unresponsive: ['notifyOnGuardUnresponsive'],
  admin_alert_heartbeat_failure: ['notifyOnGuardUnresponsive'],
  admin_alert_missed_checkpoint: ['notifyOnMissedCadence'],
  admin_alert_missed_scan: ['notifyOnMissedCadence'],
  admin_alert_credential_expiring: ['notifyOnCredentialExpiry'],
}
/** While nobody has set them, the others are on. */
const OFF_BY_DEFAULT = 'notifyOnMissedCadence'

interface Device {
  token: string
  user_id: string
  profiles: {
    is_active: boolean
    role: string
    is_super_admin: boolean
    settings: { pushNotifications?: boolean } | null
  }
}

Deno.serve(
  answerInvoke(async (body, request) => {
    const caller = await requireCaller(request)
    const { organizationId } = caller
    if (!organizationId) throw new Refusal(403, 'You do not belong to an organization.')
    checkClaim(body, 'organizationId', organizationId)
    const title = caller.isAdmin ? requireText(body, 'title') : chooseOfficersTitle(body)
    const push = { title, body: String(body.body ?? ''), data: readData(body) }
    const devices = (await isSwitchedOn(organizationId, body.type)) ? await findDevices(organizationId, body) : []
    const tokens = devices
      .filter(({ profiles }) => caller.isAdmin || profiles.role !== 'GUARD' || profiles.is_super_admin)
      .map(({ token }) => token)
    // Or an officer could send a harmless push under the key of an alert that is to come.
    const owner = caller.isAdmin ? organizationId : caller.id
    const key = typeof body.key === 'string' ? `${owner}:${body.key}` : undefined
    if (tokens.length > 0) await sendPush({ tokens, ...push }, caller.id, key)
    return { devices: tokens.length }
  }),
)

/** Officers raise alerts with their administrators; a colleague's phone must not show an officer's word as an order. */
function chooseOfficersTitle({ type }: Body): string {
  const kind = String(type).match(/^admin_alert_([a-z_]+)$/)?.[1]
  if (!kind) throw new Refusal(403, 'Officers can only send alerts to their administrators.')
  return formatAlertTitle(kind.toUpperCase())
}

/** The push service takes nothing but texts. */
function readData({ data }: Body): Record<string, string> {
  const entries = typeof data === 'object' && data ? Object.entries(data) : []
  return Object.fromEntries(entries.filter(([, value]) => typeof value === 'string'))
}

async function isSwitchedOn(organizationId: string, type: unknown): Promise<boolean> {
  const switches = SWITCHES[String(type)]
  if (!switches) return true
  const organization = unwrap(
    await createServiceClient()
      .from('organizations')
      .select('push_notification_settings')
      .eq('id', organizationId)
      .single<{ push_notification_settings: Record<string, boolean> | null }>(),
  )
  return switches.some((key) => organization.push_notification_settings?.[key] ?? key !== OFF_BY_DEFAULT)
}

/** Phones of those members who want to be notified. */
async function findDevices(organizationId: string, { userIds }: Body): Promise<Device[]> {
  const devices = unwrap(
    await createServiceClient()
      .from('device_tokens')
      .select('token, user_id, profiles(is_active, role, is_super_admin, settings)')
      .eq('organization_id', organizationId)
      .eq('active', true)
      .returns<Device[]>(),
  )
  return devices.filter(({ user_id, profiles }) => {
    const isMeant = Array.isArray(userIds) && userIds.includes(user_id)
    return isMeant && profiles.is_active && profiles.settings?.pushNotifications !== false
  })
}
