import { createClient, type RealtimeChannel, type SupabaseClient } from '@supabase/supabase-js'
import { afterEach, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import { backend, DEMO_PASSWORD, DEMO_PEOPLE, type DemoPerson } from '../../src/testing/backend.ts'

const clients: SupabaseClient[] = []
const sockets: WebSocket[] = []

class CuttableSocket extends WebSocket {
  constructor(...options: ConstructorParameters<typeof WebSocket>) {
    super(...options)
    sockets.push(this)
  }
}

afterEach(async () => {
  for (const client of clients.splice(0)) await client.removeAllChannels()
})

async function connect(person: DemoPerson | null, vsn = '2.0.0'): Promise<SupabaseClient> {
  const client = createClient(backend.url, backend.anonKey, {
    auth: { persistSession: false, autoRefreshToken: false, storageKey: crypto.randomUUID() },
    realtime: { transport: CuttableSocket as never, vsn },
  })
  clients.push(client)
  if (person) await signIn(client, person)
  return client
}

async function signIn(client: SupabaseClient, person: DemoPerson): Promise<void> {
  const { error } = await client.auth.signInWithPassword({ email: DEMO_PEOPLE[person], password: DEMO_PASSWORD })
  if (error) throw error
}

function join(channel: RealtimeChannel): Promise<string> {
  return new Promise((done) => channel.subscribe((status, error) => done(error?.message ?? status)))
}

/** Joins and gives the list that the changes of `sites` go to, as "INSERT North gate". */
async function watchSites(client: SupabaseClient, filter?: string): Promise<string[]> {
  const heard: string[] = []
  const channel = client.channel(`sites ${filter}`)
  channel.on('postgres_changes', { event: '*', schema: 'public', table: 'sites', filter }, (change) => {
    heard.push(`${change.eventType} ${'name' in change.new ? change.new.name : Object.keys(change.old)}`)
  })
  expect(await join(channel)).toBe('SUBSCRIBED')
  return heard
}

async function organizationOf(person: DemoPerson): Promise<string> {
  const [profile] = await backend.sql<{ organization_id: string }>(
    'select organization_id from profiles where email = $1',
    [DEMO_PEOPLE[person]],
  )
  return profile?.organization_id ?? ''
}

function promoteOfficer(): Promise<unknown> {
  return backend.sql("update profiles set role = 'ADMIN' where email = $1", [DEMO_PEOPLE.officer])
}

it('says when a channel begins to hear of row changes', async () => {
  const channel = (await connect('admin')).channel('sites')
  const begun = new Promise((done) => channel.on('system', {}, done))
  channel.on('postgres_changes', { event: '*', schema: 'public', table: 'sites' }, () => {})
  await join(channel)
  expect(await begun).toMatchObject({ extension: 'postgres_changes', status: 'ok', channel: 'sites' })
})

it('tells a row change only to those who may read the row', async () => {
  const organization = await organizationOf('admin')
  const admin = await connect('admin')
  const colleague = await watchSites(await connect('officer', '1.0.0'))
  const filtered = await watchSites(admin, `organization_id=eq.${organization}`)
  const elsewhere = await watchSites(admin, 'name=in.(South gate,East gate)')
  const stranger = await watchSites(await connect('otherAdmin'))
  const visitor = await watchSites(await connect(null))

  const { data: site } = await admin.from('sites').insert({ name: 'North gate' }).select('id').single()
  await vi.waitFor(() => expect(colleague).toHaveLength(1))
  await admin.from('sites').update({ name: 'South gate' }).eq('id', site?.id)
  await vi.waitFor(() => expect(colleague).toHaveLength(2))
  // A deletion carries the key alone and goes to everybody: once it is there, nothing else is on its way.
  await admin.from('sites').delete().eq('id', site?.id)
  await vi.waitFor(() => expect([stranger, visitor]).toEqual([['DELETE id'], ['DELETE id']]))

  expect(colleague).toEqual(['INSERT North gate', 'UPDATE South gate', 'DELETE id'])
  expect(filtered).toEqual(colleague)
  expect(elsewhere).toEqual(['UPDATE South gate', 'DELETE id'])
})

it('gives values in the form in which a query gives them', async () => {
  const admin = await connect('admin')
  const changes: unknown[] = []
  const channel = admin.channel('rows')
  channel.on('postgres_changes', { event: 'INSERT', schema: 'public', table: 'admin_alerts' }, (change) => {
    changes.push(change.new)
  })
  await join(channel)
  const alert = { type: 'EMERGENCY', details: 'Gate open', metadata: { photos: ['a'] } }
  const { data } = await admin.from('admin_alerts').insert(alert).select().single()
  await vi.waitFor(() => expect(changes).toEqual([data]))
})

it('refuses a table that is not published and a malformed filter', async () => {
  const client = await connect('admin')
  const ask = (table: string, filter?: string) =>
    join(client.channel(table).on('postgres_changes', { event: '*', schema: 'public', table, filter }, () => {}))
  expect(await ask('invitations')).toContain('invitations')
  expect(await ask('sites', 'height=eq.3')).toContain('height')
})

it('comes back after a cut, and follows its client into a sign-in', async () => {
  const client = await connect(null)
  const heard = await watchSites(client)
  sockets.at(-1)?.terminate()
  await vi.waitFor(() => expect(client.getChannels()[0]?.state).toBe('errored'))
  await vi.waitFor(() => expect(client.getChannels()[0]?.state).toBe('joined'), 5000)

  await signIn(client, 'admin')
  await vi.waitFor(async () => {
    await client.from('sites').insert({ name: 'Back again' })
    expect(heard).toContain('INSERT Back again')
  })
})

it('keeps private broadcasts among the administrators of the organisation', async () => {
  const topic = `guard_locations:${await organizationOf('admin')}`
  const open = async (person: DemoPerson, isPrivate: boolean, vsn?: string) => {
    const heard: unknown[] = []
    const client = await connect(person, vsn)
    const channel = client.channel(topic, { config: { private: isPrivate, broadcast: { ack: true } } })
    channel.on('broadcast', { event: 'location' }, ({ payload }) => heard.push(payload))
    return { channel, heard, status: await join(channel) }
  }
  const admin = await open('admin', true)
  expect((await open('officer', true)).status).toContain('permissions')
  await promoteOfficer()
  const officer = await open('officer', true, '1.0.0')
  const stranger = await open('otherAdmin', true)
  const eavesdropper = await open('otherOfficer', false)
  expect([admin.status, officer.status, eavesdropper.status]).toEqual(['SUBSCRIBED', 'SUBSCRIBED', 'SUBSCRIBED'])
  expect(stranger.status).toContain('permissions')

  const location = { type: 'broadcast', event: 'location' } as const
  expect(await officer.channel.send({ ...location, payload: { lat: 1 } })).toBe('ok')
  expect(await admin.channel.send({ ...location, payload: { lat: 2 } })).toBe('ok')
  await (await connect('officer')).channel(topic, { config: { private: true } }).httpSend('location', { lat: 3 })
  await (await connect('otherAdmin')).channel(topic, { config: { private: true } }).httpSend('location', { lat: 4 })
  await vi.waitFor(() => expect(officer.heard).toEqual([{ lat: 2 }, { lat: 3 }]))
  expect(admin.heard).toEqual([{ lat: 1 }, { lat: 3 }])
  expect(eavesdropper.heard).toEqual([])
})

it('keeps the presences of many people under one key', async () => {
  const topic = `guards:presence:${await organizationOf('admin')}`
  const open = async (person: DemoPerson) => {
    const client = await connect(person)
    const channel = client.channel(topic, { config: { private: true, presence: { key: 'guards' } } })
    const events: string[] = []
    channel
      .on('presence', { event: 'join' }, ({ newPresences }) => {
        events.push(...newPresences.map(({ name }) => `+${name}`))
      })
      .on('presence', { event: 'leave' }, ({ leftPresences }) => {
        events.push(...leftPresences.map(({ name }) => `-${name}`))
      })
    expect(await join(channel)).toBe('SUBSCRIBED')
    return { client, channel, events }
  }
  await promoteOfficer()
  const officer = await open('officer')
  expect(await officer.channel.track({ name: 'Kim' })).toBe('ok')
  const admin = await open('admin')
  await admin.channel.track({ name: 'Lee' })
  await vi.waitFor(() => expect(admin.channel.presenceState().guards).toHaveLength(2))

  await officer.channel.track({ name: 'Kim, moved' })
  await officer.client.realtime.disconnect()
  await vi.waitFor(() => expect(admin.events).toEqual(['+Kim', '+Lee', '+Kim, moved', '-Kim', '-Kim, moved']))
})
