import { Camera, Footprints, Keyboard, MapPin, Mic, ScanLine, Square } from 'lucide-react'
import { useRef } from 'react'
import { countOf } from '../../utils/countOf'
import { ActionBar, type ActionBarStatus, ActionButton, ActionCentre } from '../ui/ActionBar'
import { Button } from '../ui/Button'

const COMMAND_BAR_DEBOUNCE_MS = 300
const TEXT_NOTE_HOLD_MS = 500
const VIBRATIONS = { light: 10, medium: 25, heavy: [30, 50, 30] }

interface CommandBarProps {
  isRecording: boolean
  isProcessing: boolean
  /** The shift has run too long: nothing more can be recorded. */
  isLocked?: boolean
  statusText?: string
  error?: string | null
  /** Dictated notes that nobody could write down yet. */
  unwrittenCount?: number
  onRetryNotes?: () => void
  /** Starts or stops the dictation of a note. */
  onVoiceToggle?: () => void
  onOpenTextNote?: () => void
  onLocationCheckIn?: () => void
  onOpenScanner?: () => void
  onOpenCamera?: () => void
  onTogglePatrol?: () => void
  isPatrolActive?: boolean
}

/** The officer's thumb row. The guided tour points at the ids. */
export function CommandBar(props: CommandBarProps) {
  const { isRecording, isProcessing, isLocked = false, onVoiceToggle, onOpenTextNote, isPatrolActive = false } = props
  const lastAction = useRef(Number.NEGATIVE_INFINITY)
  const isTaken = isRecording || isLocked
  // On a weak line a note is written down for a minute and more. The summary of a walk tells it, and waits.
  const isBusy = isTaken || isProcessing

  /** One press at a time: cold or gloved fingers often hit twice. */
  function act(strength: keyof typeof VIBRATIONS, action?: () => void) {
    // Not the time of day: a clock that is set back would leave the bar dead for as long.
    const now = performance.now()
    if (!action || now - lastAction.current < COMMAND_BAR_DEBOUNCE_MS) return
    lastAction.current = now
    commandBarVibrate(strength)
    action()
  }

  function openTextNote() {
    commandBarVibrate('heavy')
    onOpenTextNote?.()
  }

  return (
    <ActionBar label="Patrol actions" status={describeStatus(props)}>
      {props.onLocationCheckIn && (
        <ActionButton
          id="tour-checkin-button"
          icon={MapPin}
          label="Check In"
          accent="primary"
          disabled={isTaken}
          onClick={() => act('medium', props.onLocationCheckIn)}
        />
      )}
      {props.onOpenScanner && (
        <ActionButton
          id="tour-scanner-button"
          icon={ScanLine}
          label="Scan"
          disabled={isTaken}
          onClick={() => act('light', props.onOpenScanner)}
        />
      )}
      <ActionCentre
        id="tour-log-note"
        icon={isRecording ? Square : Mic}
        label={isRecording ? 'Stop recording note' : 'Tap to dictate, hold for text'}
        tone={isProcessing ? 'warning' : isRecording ? 'destructive' : 'primary'}
        isBusy={isProcessing}
        disabled={isLocked}
        isLive={isRecording}
        holdIcon={onOpenTextNote && !isBusy ? Keyboard : undefined}
        holdMs={TEXT_NOTE_HOLD_MS}
        onTap={() => act('medium', onVoiceToggle)}
        onHold={onOpenTextNote && !isRecording ? openTextNote : undefined}
      />
      {props.onOpenCamera && (
        <ActionButton
          id="tour-camera-button"
          icon={Camera}
          label="Photo"
          disabled={isTaken}
          onClick={() => act('light', props.onOpenCamera)}
        />
      )}
      {props.onTogglePatrol && (
        <ActionButton
          id="tour-patrol-button"
          icon={Footprints}
          label={isPatrolActive ? 'End Pt.' : 'Patrol'}
          accent="emerald"
          active={isPatrolActive}
          disabled={isBusy}
          onClick={() => act('medium', props.onTogglePatrol)}
        />
      )}
    </ActionBar>
  )
}

function describeStatus(props: CommandBarProps): ActionBarStatus | null {
  const { error, isProcessing, isRecording, statusText, unwrittenCount = 0 } = props
  if (unwrittenCount > 0 && !isProcessing && !isRecording) {
    const text = `${countOf(unwrittenCount, 'dictated note')} not written down yet.`
    const action = (
      <Button size="sm" onClick={props.onRetryNotes}>
        Retry
      </Button>
    )
    return { text, tone: 'destructive', action }
  }
  if (error) return { text: error, tone: 'destructive' }
  if (isProcessing) return { text: statusText || 'Processing...', tone: 'warning' }
  if (isRecording) return { text: 'Recording Note... tap to stop', tone: 'destructive', isLive: true }
  return null
}

/** Drives the motor directly: a press is felt also by those who switched the alerts' vibration off. */
function commandBarVibrate(strength: keyof typeof VIBRATIONS): void {
  try {
    navigator.vibrate?.(VIBRATIONS[strength])
  } catch {
    // Some systems forbid it.
  }
}
