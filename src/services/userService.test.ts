import { beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { backend, holdAnswers, interceptRequests, signIn, trackRequests } from '../testing/backend'
import { findPerson, readRow } from '../testing/rows'
import type { GuardCard, User } from '../types/user'
import {
  fetchLatestGuardCard,
  fetchUsers,
  type GuardCardRow,
  mapGuardCardRow,
  mapUserRow,
  normalizeGuardCardValidationStatus,
  type ProfileRow,
  pickLatestGuardCardRow,
  saveUser,
} from './userService'

const CARD: GuardCard = {
  number: 'G100',
  type: 'ARMED',
  expiration: Date.UTC(2030, 0, 1),
  frontImage: 'front.jpg',
  backImage: 'back.jpg',
  validationStatus: 'validated',
}

let admin: { id: string; organizationId: string }
let officerId: string

beforeAll(async () => {
  admin = await findPerson('admin')
  officerId = (await findPerson('officer')).id
})

describe('stored people', () => {
  const cardRow = (values: Partial<GuardCardRow>) => ({ number: '1', ...values }) as GuardCardRow
  const profile = (values: Partial<ProfileRow>) => mapUserRow({ id: 'a', role: 'GUARD', ...values } as ProfileRow)

  it.each([
    [' Verified ', 'validated'],
    ['approved', 'validated'],
    ['PENDING_REVIEW', 'pending_review'],
    ['expired', undefined],
    [null, undefined],
  ])('with a card marked "%s" read as %s', (stored, status) => {
    expect(normalizeGuardCardValidationStatus(stored)).toBe(status)
  })

  it('have the newest of several cards, and of equally new ones the one that lasts longer', () => {
    const undated = cardRow({ number: 'undated', expiration: '2040-01-01' })
    const created = cardRow({ number: 'created', created_at: '2026-01-02' })
    const short = cardRow({ number: 'short', updated_at: '2026-01-03', created_at: '2026-01-01' })
    const long = cardRow({ number: 'long', updated_at: '2026-01-03', expiration: '2030-01-01' })
    const pick = (...rows: GuardCardRow[]) => pickLatestGuardCardRow(rows)?.number
    expect(pick(undated, created)).toBe('created')
    expect(pick(created, short, long)).toBe('long')
    expect(pick()).toBeUndefined()
  })

  it('lack what was never entered', () => {
    const card = cardRow({ number: '1', type: null, expiration: null })
    const mapped = profile({ email: '', emergency_contact_phone: '123', guard_cards: card, certifications: [] })
    expect(mapped).toEqual({ id: 'a', name: '', role: 'GUARD', isActive: true, guardCard: mapGuardCardRow(card) })
    expect(mapped.guardCard).toMatchObject({ type: 'UNARMED', expiration: 0, frontImage: '' })
    expect(profile({ guard_cards: null }).guardCard).toBeUndefined()
  })
})

describe('listing people', () => {
  beforeAll(() => signIn('admin'))

  it('gives them by name with card, certificates and hours, the deactivated only when asked for', async () => {
    const { organizationId } = admin
    const users = await fetchUsers({ organizationId })
    expect(users.map((user) => user.name)).toEqual(users.map((user) => user.name).toSorted())
    expect(users.find((user) => user.id === officerId)).toMatchObject({
      organizationId,
      emergencyContact: { relation: 'Wife' },
      guardCard: { validationStatus: 'validated' },
      certifications: expect.arrayContaining([expect.objectContaining({ title: 'First Aid and CPR' })]),
      timeLogs: expect.any(Array),
    })

    const person = "email = 'elena.torres@demo.test'"
    await backend.sql(`update profiles set is_active = false where ${person}`)
    expect(await fetchUsers({ organizationId })).toHaveLength(users.length - 1)
    const all = await fetchUsers({ organizationId, includeDeactivated: true })
    expect(all.filter((user) => user.isActive === false).map((user) => user.name)).toEqual(['Elena Torres'])
    await backend.sql(`update profiles set is_active = true where ${person}`)
  })

  it.each([
    [undefined, '50'],
    [0, '50'],
    [500, '200'],
  ])('turns a limit of %s into %s', async (limit, sent) => {
    const limits: (string | null)[] = []
    interceptRequests(({ url }) => {
      if (url.pathname.endsWith('/profiles')) limits.push(url.searchParams.get('limit'))
      return undefined
    })
    await fetchUsers({ limit, includeTimeLogs: false })
    expect(limits).toEqual([sent])
  })

  it('goes on without the hours, and without the tables of cards and certificates', async () => {
    interceptRequests(({ url }) => {
      const isRefused = url.pathname.endsWith('/time_logs') || url.search.includes('guard_cards')
      return isRefused ? Response.json({ message: 'broken' }, { status: 500 }) : undefined
    })
    const users = await fetchUsers()
    expect(users).toHaveLength(6)
    expect(users.every((user) => !user.timeLogs && !user.guardCard)).toBe(true)

    interceptRequests(() => Response.json({ code: '42P01', message: 'no such table' }, { status: 404 }))
    await expect(fetchUsers()).rejects.toMatchObject({ code: '42P01' })
  })
})

describe('saving a person', () => {
  let officer: User
  const readCard = () =>
    readRow('select number, expiration, validation_status from guard_cards where user_id = $1', [officerId])
  const readEvents = async () =>
    await backend.sql(
      "select action, changes from audit_logs where resource_id = $1 and created_at > now() - interval '1 minute' order by created_at",
      [officerId],
    )

  beforeEach(async () => {
    await signIn('admin')
    await backend.sql('delete from audit_logs')
    const users = await fetchUsers({ includeTimeLogs: false })
    officer = users.find((user) => user.id === officerId) as User
  })

  it('gives back what is stored and records the change', async () => {
    const certifications = [{ id: '', title: 'Dog handler', imageUrl: '', dateAdded: Date.UTC(2026, 0, 1) }]
    const saved = await saveUser({ ...officer, phone: '+1 555 000 1111', guardCard: CARD, certifications }, admin.id)
    expect(saved).toMatchObject({ phone: '+1 555 000 1111', guardCard: CARD, settings: officer.settings })
    expect(saved.certifications).toEqual([{ ...certifications[0], id: expect.stringMatching(/.{36}/) }])
    expect(Object.keys(saved)).not.toContain('organizationId')
    await expect.poll(readEvents).toMatchObject([
      { action: 'user_updated', changes: { phone: { old: officer.phone, new: '+1 555 000 1111' } } },
      { action: 'guard_card_updated', changes: { number: { new: CARD.number } } },
    ])
  })

  it('records a new role alone, and nothing when nobody acts', async () => {
    await saveUser({ ...officer, name: 'M. Reed', role: 'ADMIN', guardCard: undefined }, admin.id)
    await expect.poll(readEvents).toMatchObject([{ action: 'role_changed', changes: { role: { new: 'ADMIN' } } }])
    await backend.sql('delete from audit_logs')
    await saveUser(officer)
    expect(await readEvents()).toEqual([])
  })

  it('keeps a decision that an old copy does not know, and a card when the copy has none', async () => {
    await saveUser({ ...officer, guardCard: CARD })
    const started = { ...officer, guardCard: { ...CARD, validationStatus: 'pending' as const } }
    await saveUser({ ...started, phone: '1' }, undefined, started)
    expect(await readCard()).toMatchObject({ validation_status: 'validated' })

    const empty: GuardCard = { number: '', type: 'UNARMED', expiration: 0, frontImage: '', backImage: '' }
    await saveUser({ ...officer, guardCard: empty })
    expect(await readCard()).toMatchObject({ number: CARD.number })

    await saveUser({ ...started, guardCard: { ...started.guardCard, expiration: 0 } }, undefined, started)
    expect(await readCard()).toMatchObject({ expiration: null })
  })

  it('leaves alone what others have changed since the copy was read', async () => {
    const certificate = (title: string) => ({ id: '', title, imageUrl: '', dateAdded: 0 })
    const save = (change: Partial<User>) => saveUser({ ...copy, ...change }, undefined, copy)
    const copy = await saveUser({ ...officer, guardCard: CARD, certifications: [certificate('A'), certificate('B')] })
    await save({ phone: '7', role: 'ADMIN', certifications: [certificate('B'), certificate('Phone')] })
    await save({ guardCard: { ...CARD, validationStatus: 'rejected' } })
    await save({ guardCard: { ...CARD, expiration: 0 } })
    expect(await readCard()).toMatchObject({ validation_status: 'rejected', expiration: null })
    await save({ guardCard: { ...CARD, frontImage: 'new.jpg' } })

    await expect(save({ name: 'Marc', guardCard: { ...CARD, validationStatus: 'rejected' } })).rejects.toThrow(
      'replaced by a new one',
    )
    expect(await readCard()).toMatchObject({ validation_status: 'validated' })
    const saved = await save({ certifications: [certificate('A'), certificate('B'), certificate('Tablet')] })
    expect(saved).toMatchObject({ name: 'Marc', phone: '7', role: 'ADMIN', guardCard: { frontImage: 'new.jpg' } })
    expect(saved.certifications?.map(({ title }) => title).sort()).toEqual(['B', 'Phone', 'Tablet'])
  })

  it('stores a name without the blank that phones put after it', async () => {
    expect(await saveUser({ ...officer, name: 'Marc Reed ' }, admin.id, officer)).toMatchObject({ name: 'Marc Reed' })
  })

  it('gives no verdict on the old card to a new one that arrives meanwhile', async () => {
    const copy = await saveUser({ ...officer, guardCard: { ...CARD, validationStatus: 'pending_review' } })
    const release = holdAnswers('guard_cards')
    const approval = saveUser({ ...copy, name: 'Judged', guardCard: CARD }, admin.id, copy)
    const isWritten = () => readRow("select id from profiles where name = 'Judged'")
    await vi.waitFor(isWritten)
    await backend.sql("update guard_cards set front_image_url = 'new.jpg' where user_id = $1", [officerId])
    release()
    await expect(approval).rejects.toThrow('replaced by a new one')
    expect(await readCard()).toMatchObject({ validation_status: 'pending_review' })
  })

  it('lets the first of two decisions about a card hold, also when both come at once', async () => {
    const copy = await saveUser({ ...officer, guardCard: { ...CARD, validationStatus: 'pending_review' } })
    const decide = (validationStatus: 'validated' | 'rejected') =>
      saveUser({ ...copy, guardCard: { ...CARD, validationStatus } }, admin.id, copy)
    const answers = await Promise.allSettled([decide('validated'), decide('rejected')])
    const [refused] = answers.flatMap((answer) => (answer.status === 'rejected' ? [String(answer.reason)] : []))
    expect(answers.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
    const { validation_status } = await readCard()
    expect(refused).toContain(`has been ${validation_status === 'validated' ? 'approved' : 'rejected'} meanwhile`)
    await expect(decide('validated')).rejects.toThrow('meanwhile')
    expect(await readCard()).toMatchObject({ validation_status })
  })

  it('records a change whose answer was lost', async () => {
    let writes = 0
    interceptRequests(({ method }) => (method === 'PATCH' && writes++ === 0 ? 'cut-after' : undefined))
    await saveUser({ ...officer, name: 'Lost Answer' }, admin.id)
    const findEntry = () => readRow("select id from audit_logs where resource_name = 'Lost Answer'")
    await vi.waitFor(findEntry)
  })

  it('leaves who changed a certificate in the audit trail', async () => {
    const day = (year: number) => ({ title: 'First aid', imageUrl: '', dateAdded: 0, expiration: Date.UTC(year, 4, 1) })
    await saveUser({ ...officer, certifications: [{ id: '', ...day(2026) }] })
    await saveUser({ ...officer, certifications: [{ id: '', ...day(2028) }] }, admin.id)
    const changes = { certifications: { old: 'First aid (2026-05-01)', new: 'First aid (2028-05-01)' } }
    await vi.waitFor(async () =>
      expect(
        await backend.sql(
          "select actor_id, changes from audit_logs where changes ? 'certifications' and resource_id = $1 order by created_at desc limit 1",
          [officerId],
        ),
      ).toEqual([{ actor_id: admin.id, changes }]),
    )
  })

  it('tells of no other certificate where one has got its picture', async () => {
    const certificate = { id: '', title: 'Radio', imageUrl: '', dateAdded: 0 }
    const named = await saveUser({ ...officer, name: 'Radio Carrier', certifications: [certificate] })
    await saveUser({ ...named, certifications: [{ ...certificate, imageUrl: 'radio.jpg' }] }, admin.id)
    const entries = "select changes from audit_logs where resource_name = 'Radio Carrier' and action = 'user_updated'"
    await vi.waitFor(async () => expect(await backend.sql(entries)).toEqual([{ changes: {} }]))
  })

  it('clears the certificates with an empty list and leaves them alone without one', async () => {
    const count = async () =>
      (await backend.sql('select id from certifications where user_id = $1', [officerId])).length
    await saveUser({ ...officer, certifications: [{ id: '', title: 'One', imageUrl: '', dateAdded: 0 }] })
    await saveUser({ ...officer, certifications: undefined })
    expect(await count()).toBe(1)
    await saveUser({ ...officer, certifications: [] })
    expect(await count()).toBe(0)
  })

  it('fails when the card is not stored, but keeps the rest', async () => {
    interceptRequests(({ url, method }) =>
      method === 'POST' && url.pathname.endsWith('/guard_cards')
        ? Response.json({ message: 'full' }, { status: 500 })
        : undefined,
    )
    const changed = { ...officer, phone: '42', guardCard: CARD, certifications: [] }
    await expect(saveUser(changed)).rejects.toThrow('full')
    expect(await readRow('select phone from profiles where id = $1', [officerId])).toEqual({ phone: '42' })
    expect(await backend.sql('select id from certifications where user_id = $1', [officerId])).toEqual([])
  })

  it('is refused for people without an account and for those of other agencies', async () => {
    const requests = await trackRequests(() =>
      expect(saveUser({ ...officer, id: 'G-1' })).rejects.toThrow('Creating new users requires authentication setup'),
    )
    expect(requests).toEqual([])
    const { id } = await findPerson('otherOfficer')
    await expect(saveUser({ ...officer, id })).rejects.toThrow('Nothing was changed')
  })
})

describe('looking up a card', () => {
  beforeAll(async () => {
    await backend.sql("update guard_cards set number = 'G7' where user_id = $1", [officerId])
    await signIn('officer')
  })
  const failWith = (code: string, status: number, isMeant: (url: URL) => boolean) =>
    interceptRequests(({ url }) => (isMeant(url) ? Response.json({ code, message: code }, { status }) : undefined))

  it('does without the column "updated_at"', async () => {
    failWith('42703', 400, (url) => url.search.includes('order=updated_at'))
    expect(await fetchLatestGuardCard(officerId)).toMatchObject({ number: 'G7' })
  })

  it('refreshes a stale session once and then asks the profile', async () => {
    failWith('PGRST301', 401, (url) => url.pathname.endsWith('/guard_cards'))
    const requests = await trackRequests(async () => {
      expect(await fetchLatestGuardCard(officerId)).toMatchObject({ number: 'G7' })
    })
    expect(requests.map((request) => request.split('/').at(-1))).toEqual([
      'guard_cards',
      'token',
      'guard_cards',
      'profiles',
    ])
  })

  it('gives nothing for a person without one, and the first failure when both ways fail', async () => {
    expect(await fetchLatestGuardCard(admin.id)).toBeUndefined()
    interceptRequests(({ url }) => Response.json({ message: url.pathname }, { status: 500 }))
    await expect(fetchLatestGuardCard(officerId)).rejects.toThrow('guard_cards')
  })
})

it('keeps preferences that two screens change at the same moment', async () => {
  await signIn('admin')
  const before = (await fetchUsers({ organizationId: admin.organizationId })).find(({ id }) => id === admin.id) as User
  const withMail = { ...before, settings: { ...before.settings, emailNotifications: false } }
  const withVolume = { ...before, settings: { ...before.settings, audioVolume: 0.3 } }
  await Promise.all([saveUser(withMail, admin.id, before), saveUser(withVolume, admin.id, before)])
  const saved = await saveUser(before, admin.id, before)
  expect(saved.settings).toMatchObject({ emailNotifications: false, audioVolume: 0.3 })
})
