import {
  Bell,
  Clock,
  FileText,
  Flame,
  Flashlight,
  House,
  IdCard,
  Settings,
  ShieldAlert,
  Stethoscope,
  Volume2,
  Wrench,
} from 'lucide-react'
import { useState } from 'react'
import { Badge } from '../Badge'
import { BottomTabs } from '../BottomTabs'
import { Button, IconButton } from '../Button'
import { CameraFrame } from '../CameraFrame'
import { Card } from '../Card'
import { ChoiceGrid } from '../ChoiceGrid'
import { FullScreenPanel } from '../Dialog'
import { DraggableBottomSheet } from '../DraggableBottomSheet'
import { LoadingState } from '../LoadingState'
import { AddMediaTile, MediaStrip, MediaTile } from '../MediaStrip'
import { Slider } from '../Slider'
import { Timeline } from '../Timeline'
import { makePatrolEntries } from './patrolEntries'

const TABS = [
  { id: 'overview', label: 'Ops', icon: House },
  { id: 'shifts', label: 'Shifts', icon: Clock },
  { id: 'reports', label: 'Reports', icon: FileText, count: 120 },
  { id: 'credentials', label: 'Profile', icon: IdCard, alert: 'Guard card expired' },
  { id: 'settings', label: 'More', icon: Settings },
]
const CATEGORIES = [
  { value: 'SECURITY', label: 'SECURITY', icon: ShieldAlert },
  { value: 'MEDICAL', label: 'MEDICAL', icon: Stethoscope },
  { value: 'FIRE', label: 'FIRE', icon: Flame },
  { value: 'MAINTENANCE', label: 'MAINTENANCE', icon: Wrench },
  { value: 'NOTICE', label: 'NOTICE', icon: Bell, disabled: true },
]
const MODES = [
  { value: 'guided', label: 'Guided', description: 'Checkpoints in their order' },
  { value: 'free', label: 'Free', description: 'Any order, any time' },
]

/** The parts for one hand, each in its states. The link leads to them in a whole screen. */
export function OfficerPage() {
  return (
    <div className="grid items-start gap-5 lg:grid-cols-2">
      <Card title="On patrol">
        <a
          href="#patrol"
          className="inline-flex min-h-11 items-center font-semibold text-primary underline underline-offset-4"
        >
          Open the example screen
        </a>
      </Card>
      <Tabs />
      <Choices />
      <Media />
      <Camera />
      <RestingSheet />
      <LongTimeline />
    </div>
  )
}

function Tabs() {
  const [tab, setTab] = useState('overview')
  return (
    <Card title="Bottom tabs">
      <BottomTabs tabs={TABS} value={tab} onChange={setTab} label="Officer" />
    </Card>
  )
}

function Choices() {
  const [category, setCategory] = useState('SECURITY')
  const [mode, setMode] = useState<string | null>(null)
  const [volume, setVolume] = useState(70)
  return (
    <Card title="Choices">
      <div className="space-y-5">
        <ChoiceGrid label="Category" options={CATEGORIES} value={category} onChange={setCategory} />
        <ChoiceGrid label="Patrol mode" options={MODES} value={mode} onChange={setMode} columns={1} />
        <Slider
          label="Alert volume"
          icon={Volume2}
          value={volume}
          onChange={setVolume}
          format={(value) => `${value}%`}
        />
        <Slider label="Locked volume" value={30} onChange={setVolume} disabled />
      </div>
    </Card>
  )
}

function Media() {
  const [count, setCount] = useState(3)
  const tiles = Array.from({ length: count }, (_, index) => index + 1).map((number) => (
    <MediaTile
      key={number}
      label={`View image ${number} of ${count}`}
      onOpen={() => {}}
      onRemove={() => setCount(count - 1)}
      removeLabel="Remove photo"
      badge={number}
    >
      <img src="/pwa-192x192.png" alt={`Evidence ${number}`} />
    </MediaTile>
  ))
  return (
    <Card title="Media">
      <div className="space-y-5">
        <MediaStrip label="Evidence">
          {count < 8 && <AddMediaTile onClick={() => setCount(count + 1)} />}
          {tiles}
          <MediaTile isVideo label="Play video" onOpen={() => {}} />
          <MediaTile isLoading label="Loading" />
        </MediaStrip>
        <MediaStrip label="Empty places" layout="grid">
          <AddMediaTile onClick={() => {}} />
          <AddMediaTile onClick={() => {}} isQuiet />
          <AddMediaTile onClick={() => {}} isBusy />
        </MediaStrip>
      </div>
    </Card>
  )
}

function Camera() {
  const [open, setOpen] = useState<'ready' | 'opening' | null>(null)
  const [isLit, setIsLit] = useState(false)
  return (
    <Card title="Camera">
      <div className="flex flex-wrap gap-3">
        <Button onClick={() => setOpen('ready')}>Scanner</Button>
        <Button onClick={() => setOpen('opening')}>Opening</Button>
      </div>
      <FullScreenPanel
        isOpen={open !== null}
        onClose={() => setOpen(null)}
        title="Scan Checkpoint"
        closeLabel="Close scanner"
        isFlush
        isDark
      >
        <CameraFrame
          viewfinder="square"
          hint="Align QR Code in Frame"
          badge={<Badge variant="warning">Offline - Scans will be queued</Badge>}
          cover={open === 'opening' && <LoadingState label="Opening Camera" />}
          controls={
            <IconButton
              icon={Flashlight}
              label={isLit ? 'Turn off flashlight' : 'Turn on flashlight'}
              aria-pressed={isLit}
              size="lg"
              variant="secondary"
              className="rounded-full!"
              onClick={() => setIsLit(!isLit)}
            />
          }
        >
          <div className="bg-linear-to-br from-muted-foreground to-card" />
        </CameraFrame>
      </FullScreenPanel>
    </Card>
  )
}

function RestingSheet() {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <Card title="Sheet that rests low or high">
      <Button onClick={() => setIsOpen(!isOpen)}>{isOpen ? 'Close' : 'Open'}</Button>
      <DraggableBottomSheet
        isOpen={isOpen}
        onClose={() => setIsOpen(false)}
        title="Bayline Distribution"
        subtitle="14 Quay Street"
        icon={<House className="size-5" />}
        peekContent="12 checkpoints"
      >
        <LoadingState label="Loading checkpoints" />
      </DraggableBottomSheet>
    </Card>
  )
}

function LongTimeline() {
  const [entries, setEntries] = useState(() => makePatrolEntries(8))
  return (
    <Card
      title="Timeline"
      isFlush
      className="lg:col-span-2"
      actions={<Button onClick={() => setEntries(makePatrolEntries(500))}>500 entries</Button>}
    >
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the list must scroll by keyboard too. */}
      <div tabIndex={0} className="h-120 overflow-y-auto -outline-offset-2">
        <Timeline entries={entries} label="Long timeline" />
      </div>
    </Card>
  )
}
