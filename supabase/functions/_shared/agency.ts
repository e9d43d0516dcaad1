import type { Agency } from '../../../src/types/agency.ts'
import { encodeBase64 } from '../../../src/utils/base64.ts'
import { isEmailAddress } from './answers.ts'
import { createServiceClient, unwrap } from './clients.ts'

const MAX_LOGO_BYTES = 1_000_000
const LOGO_TIMEOUT_MS = 5_000

/** Whose report it is: the name, phone number and logo for its head. */
export async function readAgency(organizationId: string | null): Promise<Agency | null> {
  if (!organizationId) return null
  const agencies = createServiceClient().from('organizations').select('name, phone, logoUrl:logo_url')
  return unwrap(await agencies.eq('id', organizationId).maybeSingle<Agency>())
}

/** The same with the logo itself in place of its address, so that a document shows it anywhere and tells nobody of its readers. */
export async function readLetterhead(organizationId: string | null): Promise<Agency | null> {
  const agency = await readAgency(organizationId)
  return agency && { ...agency, logoUrl: await loadLogo(agency.logoUrl) }
}

/** Who answers for the agency when a reader replies to its mail: the given administrator, or else the one longest there. */
export async function findReplyAddress(
  organizationId: string,
  preferredId?: string | null,
): Promise<string | undefined> {
  const people = createServiceClient()
    .from('profiles')
    .select('id, email')
    .eq('organization_id', organizationId)
    .eq('role', 'ADMIN')
    .eq('is_active', true)
    .order('created_at')
  const reachable = unwrap(await people.returns<{ id: string; email: string | null }[]>()).filter(
    ({ email }) => email && isEmailAddress(email),
  )
  return (reachable.find(({ id }) => id === preferredId) ?? reachable[0])?.email ?? undefined
}

async function loadLogo(address: string | null): Promise<string | null> {
  if (!address || /^data:image\/(png|jpeg);base64,/i.test(address)) return address
  try {
    const response = await fetch(address, { signal: AbortSignal.timeout(LOGO_TIMEOUT_MS) })
    const type = response.headers.get('content-type') ?? ''
    const content = new Uint8Array(await response.arrayBuffer())
    if (!response.ok || !/^image\/(png|jpeg)/i.test(type) || content.length > MAX_LOGO_BYTES) return null
    return `data:${type.split(';')[0]};base64,${encodeBase64(content)}`
  } catch (error) {
    console.warn("An agency's logo could not be loaded", error)
    return null
  }
}
