import { Ban, Check, Clock, MapPin, Plus, Radio, Settings, ShieldAlert, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Avatar } from '../Avatar'
import { Badge, type BadgeVariant } from '../Badge'
import { Button, IconButton } from '../Button'
import type { ButtonVariant } from '../buttonLooks'
import { Card } from '../Card'
import { Checkbox } from '../Checkbox'
import { Fact } from '../Fact'
import { Field } from '../Field'
import { Input } from '../Input'
import { Pagination } from '../Pagination'
import { PhoneInput } from '../PhoneInput'
import { SearchInput } from '../SearchInput'
import { Select } from '../Select'
import { TabGroup } from '../TabGroup'
import { Textarea } from '../Textarea'
import { Toggle } from '../Toggle'

const BUTTONS: ButtonVariant[] = ['primary', 'secondary', 'outline', 'ghost', 'destructive', 'link']
const BADGES: BadgeVariant[] = ['default', 'success', 'warning', 'danger', 'info', 'neutral', 'outline']
const SEVERITIES = [
  { value: 'LOW', label: 'Low' },
  { value: 'MEDIUM', label: 'Medium' },
  { value: 'HIGH', label: 'High' },
  { value: 'CRITICAL', label: 'Critical' },
  { value: 'ARCHIVED', label: 'Archived', disabled: true },
]
const TABS = [
  { id: 'live', label: 'Live', icon: Radio, count: 4 },
  { id: 'sites', label: 'Sites', icon: MapPin, count: 0 },
  { id: 'settings', label: 'Settings', icon: Settings },
]
const MANY_TABS = ['All', 'Approved', 'Pending', 'Adjusted', 'Rejected', 'Archived', 'Exported', 'Locked', 'Draft']

const ROW = 'flex flex-wrap items-center gap-3'

export function ControlsPage() {
  return (
    <div className="grid items-start gap-5 lg:grid-cols-2">
      <Buttons />
      <Fields />
      <Selections />
      <Marks />
      <Navigation />
    </div>
  )
}

function Buttons() {
  return (
    <Card title="Buttons">
      <div className="space-y-4">
        {BUTTONS.map((variant) => (
          <div key={variant} className={ROW}>
            <Button variant={variant} icon={variant === 'destructive' ? Trash2 : Plus}>
              {variant}
            </Button>
            <Button variant={variant} size="sm">
              Small
            </Button>
            <Button variant={variant} isBusy>
              Busy
            </Button>
            <Button variant={variant} disabled>
              Disabled
            </Button>
          </div>
        ))}
        <div className={ROW}>
          <Button variant="primary" size="lg">
            Large
          </Button>
          <IconButton icon={Settings} label="Settings" />
          <IconButton icon={Settings} label="Small settings" size="sm" variant="secondary" />
          <IconButton icon={Settings} label="Busy settings" isBusy />
        </div>
      </div>
    </Card>
  )
}

function Fields() {
  const [search, setSearch] = useState('north')
  const [phone, setPhone] = useState('(510) 555-0122')
  return (
    <Card title="Fields">
      <div className="grid gap-4 sm:grid-cols-2">
        <Field label="Site name" isRequired hint="As it stands on the contract">
          <Input placeholder="Harbour Logistics" />
        </Field>
        <Field label="Radius" error="Enter a radius between 20 and 5000 m.">
          <Input defaultValue="8" inputMode="numeric" trailing="m" />
        </Field>
        <Field label="Address">
          <Input icon={MapPin} defaultValue="14 Quay Street" />
        </Field>
        <Field label="Shift id">
          <Input disabled defaultValue="SH-2081" />
        </Field>
        <Field label="Phone">
          <PhoneInput value={phone} onType={setPhone} />
        </Field>
        <SearchInput value={search} onChange={setSearch} placeholder="Search sites..." className="sm:col-span-2" />
        <Field label="Post orders" hint="Read by every officer at the start of a shift">
          <Textarea placeholder="Check the loading dock twice a night." />
        </Field>
        <Field label="Handover" error="Write at least one sentence.">
          <Textarea />
        </Field>
      </div>
    </Card>
  )
}

function Selections() {
  const [severity, setSeverity] = useState('')
  const [isOn, setIsOn] = useState(true)
  const choose = (event: { target: { value: string } }) => setSeverity(event.target.value)
  return (
    <Card title="Selections">
      <div className="space-y-4">
        <Field label="Severity" hint="Critical alerts every administrator">
          <Select options={SEVERITIES} value={severity} onChange={choose} fullWidth />
        </Field>
        <div className={ROW}>
          {(['default', 'filled', 'ghost'] as const).map((variant) => (
            <Select
              key={variant}
              aria-label={`Severity, ${variant}`}
              variant={variant}
              size="sm"
              value="HIGH"
              onChange={choose}
            >
              <option value="HIGH">High</option>
              <option value="LOW">Low</option>
            </Select>
          ))}
        </div>
        <div className={ROW}>
          <Select aria-label="Wrong severity" options={SEVERITIES} value="LOW" onChange={choose} error />
          <Select aria-label="Locked severity" options={SEVERITIES} value="LOW" onChange={choose} disabled />
          <Select aria-label="Nothing to choose" value="" onChange={choose} />
        </div>
        <div className={ROW}>
          {(['sm', 'md', 'lg'] as const).map((size) => (
            <Toggle key={size} size={size} checked={isOn} onChange={setIsOn} label={`Alerts ${size}`} />
          ))}
          <Toggle checked={false} onChange={setIsOn} ariaLabel="Off" />
          <Toggle checked disabled onChange={setIsOn} label="Locked" />
        </div>
        <Checkbox checked={isOn} onChange={setIsOn} label="I have read the post orders" />
      </div>
    </Card>
  )
}

function Marks() {
  return (
    <Card title="Marks">
      <div className="space-y-4">
        {(['sm', 'md', 'lg'] as const).map((size) => (
          <div key={size} className="flex flex-wrap items-center gap-2">
            {BADGES.map((variant) => (
              <Badge key={variant} variant={variant} size={size}>
                {variant}
              </Badge>
            ))}
          </div>
        ))}
        <div className={ROW}>
          <Badge variant="success" icon={Check}>
            Approved
          </Badge>
          <Badge variant="danger" icon={ShieldAlert} animate>
            Incident
          </Badge>
          <Badge variant="warning" icon={Clock}>
            Overdue
          </Badge>
          <Badge variant="neutral" icon={Ban}>
            Locked
          </Badge>
        </div>
        <div className={ROW}>
          <Avatar name="Dana Whitfield" size={56} rounded="xl" />
          <Avatar name="Ruben Castillo" />
          <Avatar name="Okafor" size={32} />
          <Avatar name="" size={32} />
          <Avatar name="Site picture" src="/pwa-192x192.png" />
          <Avatar name="Lost Picture" src="/missing.png" />
        </div>
        <dl className="divide-y rounded-xl border font-medium *:px-4 *:py-2">
          <Fact label="Licence">G5920417</Fact>
          <Fact label="Expires">May 1, 2027</Fact>
        </dl>
      </div>
    </Card>
  )
}

function Navigation() {
  const [tab, setTab] = useState('live')
  const [filter, setFilter] = useState('All')
  const [page, setPage] = useState(5)
  return (
    <Card title="Navigation" className="lg:col-span-2">
      <div className="space-y-5">
        <TabGroup options={TABS} value={tab} onChange={setTab} />
        <TabGroup options={TABS} value={tab} onChange={setTab} variant="underline" />
        <TabGroup
          options={MANY_TABS.map((label) => ({ id: label, label }))}
          value={filter}
          onChange={setFilter}
          scrollable
        />
        <Pagination currentPage={page} totalPages={10} onPageChange={setPage} />
      </div>
    </Card>
  )
}
