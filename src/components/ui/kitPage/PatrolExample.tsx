import { Camera, Footprints, Keyboard, LogOut, MapPin, Menu, Mic, ScanLine, ShieldAlert, Square } from 'lucide-react'
import { useState } from 'react'
import { useToast } from '../../../providers/ToastProvider'
import { ActionBar, ActionButton, ActionCentre } from '../ActionBar'
import { Button, IconButton } from '../Button'
import { ChoiceGrid } from '../ChoiceGrid'
import { Field } from '../Field'
import { Notice } from '../Notice'
import { Sheet } from '../Sheet'
import { Textarea } from '../Textarea'
import { Timeline } from '../Timeline'
import { makePatrolEntries } from './patrolEntries'

const SEVERITIES = [
  { value: 'LOW', label: 'LOW', tone: 'primary' },
  { value: 'MEDIUM', label: 'MEDIUM', tone: 'warning' },
  { value: 'HIGH', label: 'HIGH', tone: 'orange' },
  { value: 'CRITICAL', label: 'CRITICAL', tone: 'destructive' },
] as const

/** A whole screen as an officer has it in one hand all night. */
export function PatrolExample() {
  const toast = useToast()
  const [entries] = useState(() => makePatrolEntries(24))
  const [isRecording, setIsRecording] = useState(false)
  const [isWalking, setIsWalking] = useState(true)
  const [isNoteOpen, setIsNoteOpen] = useState(false)

  return (
    <div className="flex h-dvh flex-col">
      <header className="flex shrink-0 items-center gap-1 border-b bg-background px-2 pt-[calc(0.5rem+var(--spacing-safe-top))] pb-2">
        <IconButton icon={Menu} label="Open menu" size="lg" onClick={() => window.location.assign('#officer')} />
        <div className="min-w-0 flex-1">
          <h1 className="truncate text-base font-semibold">Marcus Reed</h1>
          <p className="flex items-center gap-1 text-label text-muted-foreground uppercase">
            <MapPin className="size-3 shrink-0" />
            <span className="truncate">Bayline Distribution</span>
          </p>
        </div>
        <IconButton icon={ShieldAlert} label="Report incident" size="lg" onClick={() => setIsNoteOpen(true)} />
        <IconButton icon={LogOut} label="End current shift" size="lg" />
      </header>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the list must scroll by keyboard too. */}
      <main tabIndex={0} className="min-h-0 flex-1 overflow-y-auto -outline-offset-2">
        <div className="mx-auto max-w-3xl">
          <div className="p-4">
            <Notice tone="warning" title="Loading dock is due">
              Scan it before 2:30.
            </Notice>
          </div>
          <Timeline entries={entries} label="Timeline" />
        </div>
      </main>
      <ActionBar
        label="Patrol actions"
        status={isRecording ? { text: 'Recording Note... tap to stop', tone: 'destructive', isLive: true } : null}
      >
        <ActionButton icon={MapPin} label="Check In" accent="primary" disabled={isRecording} onClick={() => {}} />
        <ActionButton icon={ScanLine} label="Scan" disabled={isRecording} onClick={() => {}} />
        <ActionCentre
          icon={isRecording ? Square : Mic}
          label={isRecording ? 'Stop recording note' : 'Tap to dictate, hold for text'}
          tone={isRecording ? 'destructive' : 'primary'}
          isLive={isRecording}
          holdIcon={isRecording ? undefined : Keyboard}
          onTap={() => setIsRecording(!isRecording)}
          onHold={() => setIsNoteOpen(true)}
        />
        <ActionButton icon={Camera} label="Photo" disabled={isRecording} onClick={() => {}} />
        <ActionButton
          icon={Footprints}
          label={isWalking ? 'End Pt.' : 'Patrol'}
          accent="emerald"
          active={isWalking}
          disabled={isRecording}
          onClick={() => setIsWalking(!isWalking)}
        />
      </ActionBar>
      <NoteSheet
        isOpen={isNoteOpen}
        onClose={() => setIsNoteOpen(false)}
        onSave={() => {
          setIsNoteOpen(false)
          toast.success('Note saved')
        }}
      />
    </div>
  )
}

function NoteSheet({ isOpen, onClose, onSave }: { isOpen: boolean; onClose: () => void; onSave: () => void }) {
  const [severity, setSeverity] = useState<(typeof SEVERITIES)[number]['value']>('LOW')
  const [text, setText] = useState('')
  return (
    <Sheet
      isOpen={isOpen}
      onClose={onClose}
      title="New Note"
      closeLabel="Close note"
      footer={
        <Button variant="primary" size="lg" className="w-full" disabled={!text.trim()} onClick={onSave}>
          Save note
        </Button>
      }
    >
      <div className="space-y-4">
        <ChoiceGrid
          label="Severity"
          variant="segments"
          options={[...SEVERITIES]}
          value={severity}
          onChange={setSeverity}
        />
        <Field label="Observation">
          <Textarea
            value={text}
            onChange={(event) => setText(event.target.value)}
            maxLength={2000}
            placeholder="What did you observe?"
          />
        </Field>
      </div>
    </Sheet>
  )
}
