import { MapPinCheck } from 'lucide-react'
import { useAction } from '../../controllers/useAction'
import { useNow } from '../../controllers/useNow'
import type { PendingCheckInLocation } from '../../types/patrolEntry'
import { formatDistance } from '../../utils/distance'
import { Badge } from '../ui/Badge'
import { Button } from '../ui/Button'
import { Field } from '../ui/Field'
import { Notice } from '../ui/Notice'
import { Sheet } from '../ui/Sheet'
import { Textarea } from '../ui/Textarea'
import { LocationPreview } from './LocationPreview'
import { useDiscardQuestion } from './useDiscardQuestion'
import { useKeptEntry } from './useKeptEntry'

interface CheckInModalProps {
  isOpen: boolean
  onClose: () => void
  /** The fix to check in with; goes back whole to `onSubmit`. */
  location?: PendingCheckInLocation | null
  siteName: string
  /** Metres. */
  distanceToSite?: number
  offSiteWarning?: boolean
  siteRadiusMeters?: number
  /** Closes the sheet itself; rejects, after the officer was told, when the check-in could not be kept. */
  onSubmit: (notes: string, location: PendingCheckInLocation) => Promise<void>
}

const DISCARD_CHECK_IN = { title: 'Discard Check-In?', text: 'Your notes have not been saved.' }

const CLOCK = new Intl.DateTimeFormat(undefined, { hour: '2-digit', minute: '2-digit', second: '2-digit' })

/** Confirms on demand where the officer is. */
export function CheckInModal({ isOpen, ...checkIn }: CheckInModalProps) {
  return isOpen && <OpenCheckIn {...checkIn} />
}

function OpenCheckIn(props: Omit<CheckInModalProps, 'isOpen'>) {
  const { location, siteName, distanceToSite, offSiteWarning = false, siteRadiusMeters, onClose, onSubmit } = props
  const [notes, setNotes, forgetSoon] = useKeptEntry('checkIn', '')
  const submit = async () => {
    if (!location) return
    forgetSoon()
    await onSubmit(notes, location)
  }
  const submission = useAction(submit, {
    title: 'Check-In Failed',
    shown: 'already',
  })
  const discarding = useDiscardQuestion(notes.trim() !== '', onClose, {
    ...DISCARD_CHECK_IN,
    isLocked: submission.isBusy,
  })

  return (
    <Sheet
      centredFrom="sm"
      title="Location Check-In"
      description={<span className="block truncate">{siteName}</span>}
      isLocked={submission.isBusy}
      hasEntries={notes !== ''}
      onClose={discarding.close}
      className="max-h-[85%]!"
      footer={
        <div className="w-full space-y-2 text-center">
          <Button
            variant={offSiteWarning ? 'warning' : 'primary'}
            size="lg"
            icon={MapPinCheck}
            disabled={!location}
            isBusy={submission.isBusy}
            onClick={submission.run}
            className="w-full"
          >
            {submission.isBusy ? 'Verifying...' : 'Complete Check-In'}
          </Button>
          {!location && <p className="text-sm text-muted-foreground">Waiting for precise GPS lock...</p>}
        </div>
      }
    >
      <div className="space-y-4">
        <dl className="grid grid-cols-[auto_1fr] enlarged:grid-cols-1 gap-px overflow-hidden rounded-xl border bg-border *:bg-card *:px-3 *:py-3 sm:*:px-4">
          <div>
            <dt className="text-label text-muted-foreground uppercase">Time (Local)</dt>
            <dd className="mt-1 font-mono text-sm font-semibold">
              <Clock />
            </dd>
          </div>
          <div>
            <dt className="text-label text-muted-foreground uppercase">Coordinates</dt>
            <dd className="mt-1 font-mono text-sm font-semibold">
              {location ? `${location.lat.toFixed(5)}, ${location.lng.toFixed(5)}` : 'Acquiring...'}
            </dd>
          </div>
        </dl>
        <LocationPreview
          position={location}
          pinColor="06b6d4"
          alt="Current Location Map"
          waitingText="Loading Map Context..."
          isWaiting
        >
          <Badge animate className="bg-card!">
            Live GPS
          </Badge>
          {location && (
            <Badge variant="success" className="bg-card!">
              Locked
            </Badge>
          )}
        </LocationPreview>
        {offSiteWarning && distanceToSite !== undefined && (
          <Notice tone="warning" title="Off-Site Warning">
            {`GPS is valid, but this check-in is ${formatDistance(distanceToSite)} from ${siteName}.`}
            {siteRadiusMeters !== undefined && ` The site radius is ${formatDistance(siteRadiusMeters)}.`}
          </Notice>
        )}
        <Field label="Officer Notes" labelAction={<span className="text-label text-muted-foreground">OPTIONAL</span>}>
          <Textarea
            rows={3}
            value={notes}
            disabled={submission.isBusy}
            onChange={({ target }) => setNotes(target.value)}
            placeholder="Add any observations or details about this location..."
          />
        </Field>
      </div>
      {discarding.question}
    </Sheet>
  )
}

/** Alone in being drawn anew each second. */
function Clock() {
  return CLOCK.format(useNow(1000))
}
