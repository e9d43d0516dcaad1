import { answerInvoke, type Body, requireText } from '../_shared/answers.ts'
import { checkClaim, requireAdmin } from '../_shared/caller.ts'
import { createServiceClient, unwrap } from '../_shared/clients.ts'
import { sendPush } from '../_shared/push.ts'

interface Device {
  token: string
  user_id: string
  profiles: { is_active: boolean; settings: { pushNotifications?: boolean } | null }
}

/** Messages of administrators to their people. Alerts go by `raise-alert`. */
Deno.serve(
  answerInvoke(async (body, request) => {
    const { id, organizationId } = await requireAdmin(request)
    checkClaim(body, 'organizationId', organizationId)
    const push = { title: requireText(body, 'title'), body: String(body.body ?? ''), data: readData(body) }
    const tokens = (await findDevices(organizationId, body)).map(({ token }) => token)
    const key = typeof body.key === 'string' ? `${organizationId}:${body.key}` : undefined
    if (tokens.length > 0) await sendPush({ tokens, ...push }, id, key)
    return { devices: tokens.length }
  }),
)

/** The push service takes nothing but texts. */
function readData({ data }: Body): Record<string, string> {
  const entries = typeof data === 'object' && data ? Object.entries(data) : []
  return Object.fromEntries(entries.filter(([, value]) => typeof value === 'string'))
}

/** Phones of those members who want to be notified. */
async function findDevices(organizationId: string, { userIds }: Body): Promise<Device[]> {
  const devices = unwrap(
    await createServiceClient()
      .from('device_tokens')
      .select('token, user_id, profiles(is_active, settings)')
      .eq('organization_id', organizationId)
      .eq('active', true)
      .returns<Device[]>(),
  )
  return devices.filter(({ user_id, profiles }) => {
    const isMeant = Array.isArray(userIds) && userIds.includes(user_id)
    return isMeant && profiles.is_active && profiles.settings?.pushNotifications !== false
  })
}
