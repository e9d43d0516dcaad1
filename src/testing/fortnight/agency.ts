import type { GuardCard, User } from '../../types/user'
import { backend, DEMO_PASSWORD, signedInClient } from '../backend'
import { readRow } from '../rows'

export const HOUR = 3_600_000
export const DAY = 24 * HOUR
export const START = Date.UTC(2027, 2, 26, 6)

/** Officers work in one region, at sites of several clients. */
export const REGIONS = [
  {
    timezone: 'Europe/London',
    place: { lat: 51.5, lng: -0.1 },
    clients: ['Alder Trust', 'Birch Storage', 'Alder Trust'],
    // Forward.
    clocksChange: Date.UTC(2027, 2, 28, 1),
  },
  {
    timezone: 'Australia/Sydney',
    place: { lat: -33.8, lng: 151.2 },
    clients: ['Birch Storage', 'Cedar Foods'],
    // Back.
    clocksChange: Date.UTC(2027, 3, 3, 16),
  },
  {
    timezone: 'America/New_York',
    place: { lat: 40.7, lng: -74 },
    clients: ['Cedar Foods', 'Alder Trust'],
    clocksChange: null,
  },
]

const CARD: GuardCard = {
  ...{ number: 'G1', type: 'UNARMED', frontImage: 'front.jpg', backImage: '' },
  ...{ validationStatus: 'validated', expiration: START + 365 * DAY },
}

export type Person = User & Required<Pick<User, 'email' | 'organizationId'>>

export interface Agency {
  id: string
  /** By region. */
  siteIds: string[][]
}

export async function foundAgency(): Promise<Agency> {
  // What the demo agencies have under way would be checked and mailed along.
  await backend.sql('delete from scheduled_reports')
  await backend.sql('delete from guards')
  await backend.sql('delete from shifts')
  const { id } = await readRow<{ id: string }>("insert into organizations (name) values ('Fortnight') returning id")
  for (const name of new Set(REGIONS.flatMap(({ clients }) => clients))) {
    await backend.sql('insert into clients (organization_id, name, contact_email) values ($1, $2, $3)', [
      id,
      name,
      addressOf(name),
    ])
  }
  const siteIds: string[][] = []
  for (const { timezone, place, clients } of REGIONS) {
    const sites = clients.map(async (client, index) => {
      const name = `${timezone.split('/')[1]?.replace('_', ' ')} ${index + 1}`
      const site = await readRow<{ id: string }>(
        `insert into sites (organization_id, name, client_name, address, location_lat, location_lng, timezone)
         values ($1, $2, $3, $4, $5, $6, $7) returning id`,
        [id, name, client, `${index + 1} High Street`, place.lat, place.lng, timezone],
      )
      await backend.sql(
        `insert into checkpoints (site_id, organization_id, name, location_lat, location_lng)
         select $1, $2, name, $3, $4 from unnest(array['Gate', 'Dock', 'Roof']) name`,
        [site.id, id, place.lat, place.lng],
      )
      return site.id
    })
    siteIds.push(await Promise.all(sites))
  }
  return { id, siteIds }
}

export const addressOf = (client: string) => `${client.split(' ')[0]?.toLowerCase()}@clients.test`

export async function hire(agency: Agency, name: string, role: Person['role']): Promise<Person> {
  const email = `${name.toLowerCase()}@fortnight.test`
  const { data, error } = await (await signedInClient(null)).auth.signUp({ email, password: DEMO_PASSWORD })
  if (!data.user) throw error ?? new Error('No user')
  const { id } = data.user
  await backend.sql('update profiles set organization_id = $1, role = $2, name = $3 where id = $4', [
    agency.id,
    role,
    name,
    id,
  ])
  await backend.sql(
    `insert into guard_cards (user_id, number, type, front_image_url, validation_status, expiration)
     values ($1, 'G1', 'UNARMED', 'front.jpg', 'validated', now() + interval '1 year')`,
    [id],
  )
  return { id, name, email, role, organizationId: agency.id, guardCard: CARD }
}
