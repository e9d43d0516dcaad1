import { Download, Plus, SearchX } from 'lucide-react'
import { useEffect, useMemo, useState } from 'react'
import { useToast } from '../../../providers/ToastProvider'
import { Badge } from '../Badge'
import { Button } from '../Button'
import { Collapsible } from '../Collapsible'
import { CopyButton } from '../CopyButton'
import { DateField, type DateRange, DateRangeField } from '../DateField'
import { Dialog } from '../Dialog'
import { EmptyState } from '../EmptyState'
import { Field } from '../Field'
import { FilterBar } from '../FilterBar'
import { Input } from '../Input'
import { Metric, MetricStrip } from '../MetricStrip'
import { SaveState } from '../SaveState'
import { ScreenFrame } from '../ScreenFrame'
import { SegmentMeter } from '../SegmentMeter'
import { Select } from '../Select'
import { SeverityMark } from '../SeverityMark'
import { SidePanel } from '../SidePanel'
import { Steps } from '../Steps'
import { Table, type TableColumn, type TableSort } from '../Table'
import { Textarea } from '../Textarea'
import { type ExampleIncident, INCIDENTS } from './incidents'

const TIME = new Intl.DateTimeFormat('en-US', { month: 'short', day: '2-digit', hour: '2-digit', minute: '2-digit' })
const SEVERITIES = ['CRITICAL', 'HIGH', 'MEDIUM', 'LOW']
const NO_DAYS: DateRange = { from: '', to: '' }

const COLUMNS: TableColumn<ExampleIncident>[] = [
  {
    id: 'at',
    heading: 'Reported',
    isSortable: true,
    width: '12rem',
    cell: ({ at }) => <span className="font-mono text-muted-foreground">{TIME.format(at)}</span>,
  },
  {
    id: 'severity',
    heading: 'Severity',
    isSortable: true,
    width: '8rem',
    onPhone: 'end',
    cell: ({ severity }) => <SeverityMark severity={severity} />,
  },
  { id: 'title', heading: 'Incident', onPhone: 'title', cell: ({ title }) => title },
  { id: 'site', heading: 'Site', isSortable: true, width: '19%', cell: ({ site }) => site },
  { id: 'officer', heading: 'Officer', width: '15%', onPhone: 'hidden', cell: ({ officer }) => officer },
  {
    id: 'review',
    heading: 'Review',
    width: '7.5rem',
    cell: ({ isReviewed }) =>
      isReviewed ? <span className="text-muted-foreground">Reviewed</span> : <Badge variant="warning">Pending</Badge>,
  },
]

/** An administrator's dense screen as the others should look: figures, filters, table, one entry in full, a form. */
export function AdministratorExample() {
  const [search, setSearch] = useState('')
  const [severity, setSeverity] = useState('')
  const [days, setDays] = useState(NO_DAYS)
  const [sort, setSort] = useState<TableSort>({ columnId: 'at', isDescending: true })
  const [openId, setOpenId] = useState<string | null>(null)
  const [isAdding, setIsAdding] = useState(false)
  const shown = useMemo(() => {
    const found = INCIDENTS.filter(
      (incident) =>
        (!severity || incident.severity === severity) &&
        (!days.from || incident.at >= Date.parse(days.from)) &&
        (!days.to || incident.at < Date.parse(days.to) + 86_400_000) &&
        `${incident.title} ${incident.site} ${incident.officer}`.toLowerCase().includes(search.trim().toLowerCase()),
    )
    const ordered = found.toSorted((a, b) => compare(a, b, sort.columnId))
    return sort.isDescending ? ordered.reverse() : ordered
  }, [search, severity, days, sort])
  const opened = INCIDENTS.find(({ id }) => id === openId)

  function clear() {
    setSearch('')
    setSeverity('')
    setDays(NO_DAYS)
  }

  return (
    <div className="h-dvh">
      <ScreenFrame
        title="Incidents"
        description="Everything your officers reported"
        actions={
          <>
            <Button icon={Download} className="max-sm:hidden">
              Export
            </Button>
            <Button variant="primary" icon={Plus} onClick={() => setIsAdding(true)}>
              Report
            </Button>
          </>
        }
        toolbar={
          <FilterBar
            search={search}
            onSearch={setSearch}
            searchPlaceholder="Search incidents..."
            activeCount={[severity, days.from || days.to].filter(Boolean).length}
            onClear={clear}
            count={`${shown.length.toLocaleString('en-US')} incidents`}
          >
            <Select aria-label="Severity" value={severity} onChange={({ target }) => setSeverity(target.value)}>
              <option value="">All severities</option>
              {SEVERITIES.map((value) => (
                <option key={value} value={value}>
                  {value.charAt(0) + value.slice(1).toLowerCase()}
                </option>
              ))}
            </Select>
            <DateRangeField label="Reported" value={days} onChange={setDays} />
          </FilterBar>
        }
      >
        <MetricStrip>
          <Metric label="Open" value="12" note="3 critical" tone="danger" onClick={() => setSeverity('CRITICAL')} />
          <Metric label="Today" value="7" note="-2" tone="success" />
          <Metric label="Reviewed" value="94" unit="%" mark="30 days">
            <SegmentMeter value={94} label="Reviewed" animated={false} />
          </Metric>
          <Metric label="First answer" value="4.2" unit="min" mark="30 days" />
        </MetricStrip>
        <Table
          label="Incidents"
          columns={COLUMNS}
          rows={shown}
          rowKey={({ id }) => id}
          sort={sort}
          onSort={setSort}
          onRowClick={({ id }) => setOpenId(id)}
          selectedKey={openId}
          empty={
            <EmptyState
              icon={SearchX}
              title="No incidents found"
              description="Nothing matches these filters."
              actionLabel="Clear"
              onAction={clear}
            />
          }
        />
      </ScreenFrame>
      <SidePanel
        isOpen={opened !== undefined}
        onClose={() => setOpenId(null)}
        title={opened?.title ?? 'Incident'}
        description={opened && `${opened.site} · ${TIME.format(opened.at)}`}
        footer={<Button variant="primary">Mark reviewed</Button>}
      >
        {opened && <IncidentDetails incident={opened} />}
      </SidePanel>
      {isAdding && <ReportDialog onClose={() => setIsAdding(false)} />}
    </div>
  )
}

function IncidentDetails({ incident }: { incident: ExampleIncident }) {
  const [note, setNote] = useState('')
  const [state, setState] = useState<'idle' | 'saving' | 'saved'>('idle')

  useEffect(() => {
    if (state !== 'saving') return
    const timer = setTimeout(() => setState('saved'), 800)
    return () => clearTimeout(timer)
  }, [state])

  return (
    <div className="space-y-4 text-sm">
      <div className="flex items-center justify-between gap-3">
        <SeverityMark severity={incident.severity} />
        <span className="flex items-center font-mono text-muted-foreground">
          {incident.id}
          <CopyButton text={incident.id} label="Copy id" className="-mr-2" />
        </span>
      </div>
      <p className="text-base">
        {incident.officer} found this on the second round, secured the place and informed the site's own staff.
      </p>
      <div className="divide-y border-y">
        <Collapsible title="Action taken" startsOpen>
          <p>Door closed and sealed. The client's duty manager was called.</p>
        </Collapsible>
        <Collapsible title="Evidence" trailing="2 photos">
          <p>Photos are kept for 90 days.</p>
        </Collapsible>
      </div>
      <Field label="Note for the client" labelAction={<SaveState state={state} />}>
        <Textarea
          value={note}
          onChange={(event) => {
            setNote(event.target.value)
            setState('saving')
          }}
        />
      </Field>
    </div>
  )
}

const REPORT_STEPS = ['What happened', 'When']

function ReportDialog({ onClose }: { onClose: () => void }) {
  const toast = useToast()
  const [step, setStep] = useState(0)
  const [day, setDay] = useState('2026-03-05')
  const isLast = step === REPORT_STEPS.length - 1

  function goOn() {
    if (!isLast) return setStep(step + 1)
    toast.success('Incident reported')
    onClose()
  }

  return (
    <Dialog
      title="Report an incident"
      onClose={onClose}
      footer={
        <>
          <Button variant="ghost" onClick={step === 0 ? onClose : () => setStep(0)}>
            {step === 0 ? 'Cancel' : 'Back'}
          </Button>
          <Button variant="primary" onClick={goOn}>
            {isLast ? 'Report' : 'Next'}
          </Button>
        </>
      }
    >
      <Steps steps={REPORT_STEPS} current={step} className="mb-5" />
      {isLast ? (
        <Field label="Day" isRequired>
          <DateField value={day} onChange={setDay} max="2026-03-05" />
        </Field>
      ) : (
        <div className="grid gap-4">
          <Field label="Title" isRequired>
            <Input placeholder="Forced gate at cold storage" />
          </Field>
          <Field label="Description">
            <Textarea />
          </Field>
        </div>
      )}
    </Dialog>
  )
}

function compare(a: ExampleIncident, b: ExampleIncident, columnId: string): number {
  if (columnId === 'severity') return SEVERITIES.indexOf(b.severity) - SEVERITIES.indexOf(a.severity) || a.at - b.at
  if (columnId === 'site') return a.site.localeCompare(b.site) || a.at - b.at
  return a.at - b.at
}
