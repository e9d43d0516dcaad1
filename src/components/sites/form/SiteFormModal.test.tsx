import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ToastProvider } from '../../../providers/ToastProvider'
import { createProvisionalSiteId, saveSite } from '../../../services/sites/siteEditing'
import { backend, signIn } from '../../../testing/backend'
import { findPerson, readRow } from '../../../testing/rows'
import type { Site } from '../../../types/site'
import type { User } from '../../../types/user'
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
        clients={[]}
        onSaved={() => {}}
        onSaveClient={async (client) => client}
        onClose={onClose}
      />
    </ToastProvider>,
  )
})
afterEach(cleanup)

/** Of two "Save Changes" the form's own, not the checkpoint's. */
const press = (name: string) => fireEvent.click(screen.getAllByRole('button', { name }).at(-1) as HTMLElement)
const openTab = (name: RegExp) => fireEvent.click(screen.getByRole('tab', { name }))
const type = (label: RegExp, value: string) => {
  fireEvent.change(screen.getByLabelText(label), { target: { value } })
  fireEvent.blur(screen.getByLabelText(label))
}
const readStored = () =>
  readRow<{ contact_name: string; instructions: string; checkpoints: string[] }>(
    `select contact_name, instructions, array(select c.name from checkpoints c where c.site_id = s.id order by c.name) as checkpoints
    from sites s where id = $1`,
    [site.id],
  )
const storeElsewhere = (sql: string) => backend.sql(sql, [site.id])

it('deletes checkpoints with "Save Changes" alone, while all else saves itself', async () => {
  openTab(/^Checkpoints/)
  press('Delete Gate')
  openTab(/^General/)
  type(/^Contact Name/, 'Ines Park')
  await screen.findByText('Saved')
  expect(await readStored()).toMatchObject({ contact_name: 'Ines Park', checkpoints: ['Gate', 'Roof'] })

  press('Save Changes')
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  expect((await readStored()).checkpoints).toEqual(['Roof'])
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
