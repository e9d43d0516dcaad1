import { readFile } from 'node:fs/promises'
import { localKeys } from '../local-backend/keys.ts'
import { BACKEND_URL } from '../playwright.config.ts'
import { foundAgency, rows } from './backend.ts'

const HOUR_MS = 3_600_000
const DAYS = 31
const OFFICERS = ['Marcus Reed', 'Elena Torres', 'Samuel Okafor']
const PLACES =
  'Main Gate,Loading Dock,Cold Storage,Fuel Station,North Fence,Lounge,Office,Roof Door,Garage,Pump House'.split(',')
const PHOTOS = ['2/bent-fence', '2/white-pickup', '3/cracked-window', '3/wet-floor']
const INCIDENTS = [
  ['PROPERTY', 'HIGH', 'A panel of the north fence is bent outward, with fresh tracks on the far side.'],
  ['SECURITY', 'MEDIUM', 'White pickup parked at the cold storage gate. The driver could not name a contact on site.'],
  ['PROPERTY', 'MEDIUM', 'The office window was cracked by a delivery cart.'],
  ['SAFETY', 'LOW', 'Wet floor at the staff entrance without a warning sign.'],
] as const

/** March 2026 at a site with ten checkpoints, each scanned every hour by three officers in turn, in an agency of its own. */
export async function recordBusyMonth() {
  const { email, organizationId, addPerson } = await foundAgency()
  const officers: string[] = []
  for (const [index, name] of OFFICERS.entries()) officers.push(await addPerson(`${index}.${email}`, name, 'GUARD'))
  const address = { address: '2100 Maritime St, Oakland, CA 94607', location_lat: 37.8089, location_lng: -122.3062 }
  const client = { client_name: 'Bayline Logistics', timezone: 'America/Los_Angeles' }
  const [site] = await rows<{ id: string }>('sites', 'POST', {
    organization_id: organizationId,
    name: 'Bayline Terminal',
    ...address,
    ...client,
  })
  await rows('clients', 'POST', {
    organization_id: organizationId,
    name: client.client_name,
    contact_email: 'karen.liu@bayline.test',
  })
  const siteId = String(site?.id)
  const checkpoints = await rows<{ id: string }>(
    'checkpoints',
    'POST',
    PLACES.map((name) => ({ site_id: siteId, name, type: 'QR', created_at: '2026-02-01' })),
  )
  const photos = await Promise.all(PHOTOS.map((photo) => uploadPhoto(photo, `${officers[0]}/${organizationId}`)))

  const monthStart = Date.parse('2026-03-01T06:00-08:00')
  const shifts = Array.from({ length: DAYS * 3 }, (_, n) => {
    const start = monthStart + n * 8 * HOUR_MS
    const hasIncident = n % 7 === 3
    return {
      organization_id: organizationId,
      guard_id: officers[n % 3],
      site_id: siteId,
      site_name: 'Bayline Terminal',
      site_address: address.address,
      client_name: client.client_name,
      status: hasIncident ? 'INCIDENT_REVIEW' : 'COMPLETED',
      date: new Date(start - 8 * HOUR_MS).toISOString().slice(0, 10),
      shift_start_time: new Date(start).toISOString(),
      shift_end_time: new Date(start + 8 * HOUR_MS).toISOString(),
      duration_hours: 8,
      compliance_score: 100 - (n % 4) * 5,
      guard_name: OFFICERS[n % 3],
      summary: `## Executive Summary\nQuiet shift ${n + 1}. All rounds were walked.`,
    }
  })
  await rows('shift_reports', 'POST', shifts)

  const entries = shifts.flatMap(({ guard_id: user_id, shift_start_time, status }, n) => {
    const start = Date.parse(shift_start_time)
    const entry = (type: string, afterMs: number, content: string, metadata: object) => ({
      ...{ user_id, organization_id: organizationId, site_id: siteId, type, content, metadata, audience: 'both' },
      timestamp: new Date(start + afterMs).toISOString(),
    })
    const scans = Array.from({ length: 8 * PLACES.length }, (_, k) => {
      const place = k % PLACES.length
      const checkpointName = PLACES[place]
      const metadata = { checkpointId: checkpoints[place]?.id, checkpointName, scanMethod: 'QR', scanVerified: true }
      return entry('SCAN', (k / PLACES.length) * HOUR_MS, `Verified Checkpoint: ${checkpointName}`, metadata)
    })
    if (status === 'COMPLETED') return scans
    const which = ((n - 3) / 7) % INCIDENTS.length
    const [category, severity, description] = INCIDENTS[which] ?? INCIDENTS[0]
    const actionTaken = 'Photographed it and informed the client.'
    const metadata = { category, severity, description, actionTaken, photos: [photos[which]] }
    return [...scans, entry('INCIDENT', 2.4 * HOUR_MS, `[${category}] ${description}`, metadata)]
  })
  await rows('log_entries', 'POST', entries)
  return { email, siteId, organizationId, officers }
}

/** A photo of the demo agency, in the folder of another officer. */
export async function uploadPhoto(photo: string, folder: string, newName?: string): Promise<string> {
  const [officer, name] = photo.split('/')
  const seeded = `b0000000-0000-4000-8000-00000000000${officer}/a0000000-0000-4000-8000-000000000001/incidents`
  const path = `${folder}/incidents/${newName ?? name}.jpg`
  const answer = await fetch(`${BACKEND_URL}/storage/v1/object/incidents/${path}`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${localKeys.serviceKey}`, 'Content-Type': 'image/jpeg' },
    body: await readFile(`supabase/seed/incidents/${seeded}/${name}.jpg`),
  })
  if (!answer.ok) throw new Error(await answer.text())
  return path
}
