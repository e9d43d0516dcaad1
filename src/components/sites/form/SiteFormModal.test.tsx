import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ToastProvider } from '../../../providers/ToastProvider'
import { createProvisionalSiteId, saveSite } from '../../../services/sites/siteEditing'
import { backend, signIn } from '../../../testing/backend'
import { addShift, findPerson, readRow } from '../../../testing/rows'
import type { Client } from '../../../types/client'
import type { Site } from '../../../types/site'
import type { User } from '../../../types/user'
import { wait } from '../../../utils/wait'
import { SiteFormModal } from './SiteFormModal'

let site: Site
const onClose = vi.fn()

beforeEach(async () => {
  await signIn('admin')
  const admin = await findPerson('admin')
  site = await saveSite({
    id: createProvisionalSiteId(),
    name: 'Mill',
    clientName: 'Calder Builders',
    address: '900 Market Street, Oakland, CA 94607',
    location: { lat: 37.8, lng: -122.28, timestamp: 1 },
    checkpoints: ['Gate', 'Roof'].map((name) => ({ id: crypto.randomUUID(), name })),
    contactName: 'Rita Moss',
    contactPhone: '(555) 123-4567',
    instructions: 'Walk the fence.',
    patrolScanRequired: true,
    timezone: 'America/Los_Angeles',
    geofenceRadius: 150,
    organizationId: admin.organizationId,
  })
  onClose.mockClear()
  render(
    <ToastProvider>
      <SiteFormModal
        site={site}
        user={{ ...admin, name: 'Dana Whitfield', role: 'ADMIN' } as User}
        clients={[{ id: 'quay', name: 'Quayside' }] as Client[]}
        onSaved={() => {}}
        onSaveClient={async (client) => client}
        onClose={onClose}
      />
    </ToastProvider>,
  )
})
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

/** Of two "Save Changes" the form's own, not the checkpoint's. */
const press = (name: string) => fireEvent.click(screen.getAllByRole('button', { name }).at(-1) as HTMLElement)
const openTab = (name: RegExp) => fireEvent.click(screen.getByRole('tab', { name }))
const type = (label: RegExp, value: string) => {
  fireEvent.change(screen.getByLabelText(label), { target: { value } })
  fireEvent.blur(screen.getByLabelText(label))
}
const readStored = () =>
  readRow<{ client_name: string; contact_name: string; instructions: string; checkpoints: string[] }>(
    `select client_name, contact_name, instructions, array(select c.name from checkpoints c where c.site_id = s.id order by c.name) as checkpoints
    from sites s where id = $1`,
    [site.id],
  )
const storeElsewhere = (sql: string) => backend.sql(sql, [site.id])

it('deletes checkpoints and changes the client with "Save Changes" alone, while all else saves itself', async () => {
  await addShift(await findPerson('officer'), Date.now(), site.id)
  openTab(/^Checkpoints/)
  press('Delete Gate')
  openTab(/^General/)
  fireEvent.click(screen.getByLabelText(/^Client/))
  fireEvent.click(screen.getByRole('option', { name: 'Quayside' }))
  type(/^First Day for Quayside/, '2002-01-05')
  press('Save Changes')
  await screen.findByText('Shifts of more than two months ago keep their client.')
  type(/^First Day for Quayside/, new Date(Date.now() + 2 * 86_400_000).toISOString().slice(0, 10))
  press('Save Changes')
  await screen.findByText('That day is still to come. Choose the new client then.')
  type(/^First Day for Quayside/, new Date(Date.now() - 86_400_000).toISOString().slice(0, 10))
  type(/^Contact Name/, 'Ines Park')
  const kept = { client_name: 'Calder Builders', checkpoints: ['Gate', 'Roof'] }
  await waitFor(async () => expect(await readStored()).toMatchObject({ ...kept, contact_name: 'Ines Park' }))
  expect(await screen.findByText('Not saved yet')).toBeDefined()

  press('Save Changes')
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  const shifts = 'select client_name from shifts where site_id = $1'
  expect(await readRow(shifts, [site.id])).toEqual({ client_name: 'Quayside' })
  expect(await readStored()).toMatchObject({ client_name: 'Quayside', checkpoints: ['Roof'] })
})

it('leaves who changed the orders in the audit trail, also where the form is closed without "Save Changes"', async () => {
  openTab(/^Protocols/)
  type(/^Standing Orders/, 'Stay in the lodge.')
  await screen.findByText('Saved')
  press('Cancel')
  expect(onClose).toHaveBeenCalled()
  const trail = "select actor_email, changes from audit_logs where action = 'site_updated' and resource_id = $1"
  await waitFor(async () =>
    expect(await backend.sql(trail, [site.id])).toEqual([
      {
        actor_email: 'admin@demo.test',
        changes: { instructions: { old: 'Walk the fence.', new: 'Stay in the lodge.' } },
      },
    ]),
  )
})

it('stores no half-typed words while somebody looks the rest up in another window', async () => {
  openTab(/^Protocols/)
  const orders = screen.getByLabelText(/^Standing Orders/)
  const write = (value: string) => fireEvent.change(orders, { target: { value } })
  orders.focus()
  write('Do not enter')
  // As a window tells it that goes behind another one: the field keeps the focus.
  fireEvent.blur(orders)
  await wait(300)
  write('Do not enter the boiler room.')
  act(() => orders.blur())
  await screen.findByText('Saved')
  const trail = "select changes from audit_logs where action = 'site_updated' and resource_id = $1"
  await waitFor(async () =>
    expect(await backend.sql(trail, [site.id])).toEqual([
      { changes: { instructions: { old: 'Walk the fence.', new: 'Do not enter the boiler room.' } } },
    ]),
  )
})

it('tells the audit trail once of a radius that was set with the arrow keys', async () => {
  openTab(/^Protocols/)
  const user = userEvent.setup({ delay: 300 })
  act(() => screen.getByRole('slider').focus())
  await user.keyboard('{ArrowRight}{ArrowRight}')
  await user.tab()
  await screen.findByText('Saved')
  const trail = "select changes from audit_logs where action = 'site_updated' and resource_id = $1"
  await waitFor(async () =>
    expect(await backend.sql(trail, [site.id])).toEqual([{ changes: { geofenceRadius: { old: 150, new: 200 } } }]),
  )
})

it('keeps the code of a checkpoint that is deleted and added again', async () => {
  const readGate = () => readRow("select id, name from checkpoints where name ilike 'gate' and site_id = $1", [site.id])
  const { id } = await readGate()
  openTab(/^Checkpoints/)
  press('Delete Gate')
  press('Add New')
  await userEvent.type(screen.getByLabelText(/^Checkpoint Name/), 'gate')
  press('Add Checkpoint')
  press('Save Changes')
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  expect(await readGate()).toEqual({ id, name: 'gate' })
})

it('keeps what a colleague has stored meanwhile, and shows it where both wrote', async () => {
  await storeElsewhere("update sites set contact_name = 'Omar Diaz', instructions = 'DANGER: live cable' where id = $1")
  openTab(/^Protocols/)
  type(/^Standing Orders/, 'Walk the fence twice.')
  await screen.findByText('DANGER: live cable')
  press('Save Changes')
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  expect(await readStored()).toMatchObject({ contact_name: 'Omar Diaz', instructions: 'Walk the fence twice.' })
})

it('says that a checkpoint was deleted while it was changed here', async () => {
  openTab(/^Checkpoints/)
  press('Gate')
  fireEvent.change(screen.getByLabelText(/^Checkpoint Name/), { target: { value: 'Main gate' } })
  await storeElsewhere("delete from checkpoints where name = 'Gate' and site_id = $1")
  press('Save Changes')
  expect(await screen.findByText(/Somebody else has deleted "(Main g|G)ate"/)).toBeDefined()
  expect((await readStored()).checkpoints).toEqual(['Roof'])
  expect(onClose).not.toHaveBeenCalled()
})

it('leaves a site where it is when the map does not know its new address, until the position of the device is taken', async () => {
  const { fetch } = globalThis
  vi.stubGlobal('fetch', (...request: Parameters<typeof fetch>) =>
    String(request[0]).includes('/geocode/') ? Promise.resolve(Response.json({})) : fetch(...request),
  )
  const fix = { coords: { latitude: 37.81, longitude: -122.27, accuracy: 8 }, timestamp: Date.now() }
  const geolocation = { getCurrentPosition: (done: (position: typeof fix) => void) => done(fix) }
  vi.stubGlobal('navigator', Object.create(navigator, { geolocation: { value: geolocation } }))
  const address = screen.getByLabelText(/^Address/)
  await userEvent.clear(address)
  await userEvent.type(address, 'New Quay 12')
  await screen.findByText(/^Address not found: the site stays at/, {}, { timeout: 3000 })
  await userEvent.click(screen.getByRole('button', { name: 'Use Current Location' }))
  expect(await screen.findByText('37.81000, -122.27000')).toBeDefined()

  await userEvent.type(address, '{Backspace}')
  press('Save Changes')
  expect(await screen.findByText('The site keeps its position on the map.')).toBeDefined()
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  const place = await readRow('select address, location_lat::float as lat from sites where id = $1', [site.id])
  expect(place).toEqual({ address: 'New Quay 1', lat: 37.81 })
})

it('leaves a site that was moved to its gate there when its address is only worded anew', async () => {
  const { fetch } = globalThis
  vi.stubGlobal('fetch', (...request: Parameters<typeof fetch>) => {
    const url = String(request[0])
    if (!url.includes('/geocode/')) return fetch(...request)
    const coordinates = url.includes('Market') ? [-122.3, 37.82] : [-122.2, 37.75]
    return Promise.resolve(Response.json({ features: [{ geometry: { coordinates }, properties: {} }] }))
  })
  const readPlace = () => readRow('select address, location_lat::float as lat from sites where id = $1', [site.id])
  type(/^Address/, '900 Market Street, Gate B, Oakland, CA 94607')
  await waitFor(async () =>
    expect(await readPlace()).toEqual({ address: '900 Market Street, Gate B, Oakland, CA 94607', lat: 37.8 }),
  )
  type(/^Address/, '12 Hill Road, Oakland, CA 94605')
  await waitFor(async () =>
    expect(await readPlace()).toEqual({ address: '12 Hill Road, Oakland, CA 94605', lat: 37.75 }),
  )
})

it.each([
  [
    'another client',
    () => {
      fireEvent.click(screen.getByLabelText(/^Client/))
      fireEvent.click(screen.getByRole('option', { name: 'Quayside' }))
    },
  ],
  [
    'a deletion',
    () => {
      openTab(/^Checkpoints/)
      press('Delete Gate')
    },
  ],
])('asks before Escape gives up %s, which only "Save Changes" stores', (_, choose) => {
  choose()
  fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' })
  expect(onClose).not.toHaveBeenCalled()
  press('Discard')
  expect(onClose).toHaveBeenCalledOnce()
})

it('says at once that standing orders are too long, and saves what else is changed', async () => {
  openTab(/^Protocols/)
  type(/^Standing Orders/, 'Check that the gate to the yard is locked. '.repeat(150))
  expect(screen.getByText(/^6,449 characters, and 5,000 is the most/)).toBeDefined()
  openTab(/^General/)
  type(/^Contact Name/, 'Ines Park')
  await waitFor(async () =>
    expect(await readStored()).toMatchObject({ contact_name: 'Ines Park', instructions: 'Walk the fence.' }),
  )
  expect(await screen.findByText('Not saved yet')).toBeDefined()
})

it('asks nothing by itself when a new client was added for the site', async () => {
  // Browsers go back a moment later.
  const back = window.history.back.bind(window.history)
  const goingBack = vi.spyOn(window.history, 'back').mockImplementation(() => void setTimeout(back, 10))
  press('Add New Client')
  await userEvent.type(await screen.findByLabelText(/^Client Name/), 'Dock Company')
  press('Save Client')
  await screen.findByLabelText(/^First Day for Dock Company/)
  await act(() => wait(100))
  expect(screen.queryByText('Discard what you entered?')).toBeNull()
  cleanup()
  await wait(100)
  goingBack.mockRestore()
})
