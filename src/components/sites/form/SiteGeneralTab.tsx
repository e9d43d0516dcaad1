import { LoaderCircle, Plus } from 'lucide-react'
import type { Client } from '../../../types/client'
import { IconButton } from '../../ui/Button'
import { DateField } from '../../ui/DateField'
import { Field } from '../../ui/Field'
import { Input } from '../../ui/Input'
import { PhoneInput } from '../../ui/PhoneInput'
import { Select } from '../../ui/Select'
import { SiteLocationStatus } from './SiteLocationStatus'
import type { SiteForm } from './useSiteForm'

const SITE_TIMEZONE_OPTIONS = [
  ['America/New_York', 'Eastern'],
  ['America/Chicago', 'Central'],
  ['America/Denver', 'Mountain'],
  ['America/Phoenix', 'Arizona'],
  ['America/Los_Angeles', 'Pacific'],
  ['America/Anchorage', 'Alaska'],
  ['Pacific/Honolulu', 'Hawaii'],
].map(([zone = '', name]) => ({ value: zone, label: `${name} (${zone})` }))

interface SiteGeneralTabProps {
  form: SiteForm
  /** Undefined until they are read. */
  clients: Client[] | undefined
  onAddClient: () => void
}

export function SiteGeneralTab({ form, clients, onAddClient }: SiteGeneralTabProps) {
  const { draft, isGeocoding, hasNewClient, clientSince, setClientSince, change, autoSave } = form
  return (
    <div className="grid gap-4 sm:grid-cols-2">
      <Field label="Site Name" isRequired>
        <Input
          value={draft.name}
          placeholder="e.g. Downtown Plaza"
          onChange={({ target }) => change({ name: target.value })}
          onBlur={autoSave}
        />
      </Field>
      <Field label="Client" isRequired hint={clients?.length === 0 && 'Add your first client with "+".'}>
        <div className="flex gap-2">
          <Select
            flex
            value={draft.clientName}
            options={listNames(clients ?? [], draft.clientName)}
            onChange={({ target }) => {
              change({ clientName: target.value })
              setClientSince('')
            }}
            onBlur={autoSave}
          />
          <IconButton variant="secondary" icon={Plus} label="Add New Client" onClick={onAddClient} />
        </div>
      </Field>
      {hasNewClient && (
        <Field
          label={`First Day for ${draft.clientName}`}
          hint="Only if that was in the past: shifts since then are theirs. The former client isn't told of it."
          className="sm:col-span-2"
        >
          <DateField value={clientSince} onChange={setClientSince} />
        </Field>
      )}
      <div className="flex flex-col gap-2 sm:col-span-2">
        <Field label="Address" isRequired>
          <Input
            value={draft.address}
            placeholder="123 Main Street, City, State ZIP"
            autoComplete="off"
            onChange={({ target }) => form.typeAddress(target.value)}
            onBlur={() => void form.leaveAddress()}
            trailing={isGeocoding && <LoaderCircle className="size-4 animate-spin" />}
          />
        </Field>
        {draft.address && (
          <SiteLocationStatus
            draft={draft}
            isGeocoding={isGeocoding}
            isUnknown={form.isAddressUnknown}
            onCapture={form.takePosition}
          />
        )}
      </div>
      <Field label="Site Timezone" hint="Used for accurate timesheet date calculations." className="sm:col-span-2">
        <Select
          fullWidth
          value={draft.timezone ?? ''}
          options={withCurrentZone(draft.timezone)}
          onChange={({ target }) => form.choose({ timezone: target.value })}
        />
      </Field>
      <Field label="Contact Name" isRequired>
        <Input
          value={draft.contactName}
          placeholder="e.g. Jordan Ellis"
          autoComplete="off"
          onChange={({ target }) => change({ contactName: target.value })}
          onBlur={autoSave}
        />
      </Field>
      <Field label="Contact Phone" isRequired>
        <PhoneInput
          value={draft.contactPhone}
          placeholder="(555) 123-4567"
          autoComplete="off"
          onType={(contactPhone) => change({ contactPhone })}
          onBlur={autoSave}
        />
      </Field>
    </div>
  )
}

/** A site may name a client that is not among the managed ones: it stays in sight until another is chosen. */
function listNames(clients: Client[], chosen: string) {
  const names = clients.map(({ name }) => name)
  const all = chosen && !names.includes(chosen) ? [chosen, ...names] : names
  return [{ value: '', label: 'Select Client...' }, ...all.map((name) => ({ value: name, label: name }))]
}

function withCurrentZone(zone: string | undefined) {
  const isOffered = !zone || SITE_TIMEZONE_OPTIONS.some(({ value }) => value === zone)
  return isOffered ? SITE_TIMEZONE_OPTIONS : [{ value: zone, label: zone }, ...SITE_TIMEZONE_OPTIONS]
}
