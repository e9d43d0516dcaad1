import { LocateFixed, MapPin, Printer, QrCode, X } from 'lucide-react'
import { DEFAULT_CHECKPOINT_CADENCE_MIN } from '../../../config/constants'
import { MAX_SCAN_DISTANCE_M } from '../../../services/locationService'
import { requiresGpsVerification } from '../../../services/sites/siteRows'
import { type Checkpoint, CheckpointType } from '../../../types/site'
import { classNames } from '../../../utils/classNames'
import { formatDistance } from '../../../utils/distance'
import { Button, IconButton } from '../../ui/Button'
import { ChoiceGrid } from '../../ui/ChoiceGrid'
import { DiscardQuestion } from '../../ui/DiscardQuestion'
import { Field } from '../../ui/Field'
import { Input } from '../../ui/Input'
import { Textarea } from '../../ui/Textarea'
import { Toggle } from '../../ui/Toggle'
import { CadenceField } from './CadenceField'
import { CHECKPOINT_ICONS } from './CheckpointList'
import { chooseType } from './checkpointDraft'
import { NfcTagPanel } from './NfcTagPanel'
import type { CheckpointEditorState } from './useCheckpointEditor'

const TYPE_OPTIONS = Object.values(CheckpointType).map((type) => ({
  value: type,
  label: type,
  icon: CHECKPOINT_ICONS[type],
}))

interface CheckpointFormProps {
  checkpoint: Checkpoint
  editor: CheckpointEditorState
}

export function CheckpointForm({ checkpoint, editor }: CheckpointFormProps) {
  const { type = CheckpointType.QR, location } = checkpoint
  const { change, labels, isNew, accuracyM = 0, offSiteM } = editor
  const isCoarse = accuracyM > MAX_SCAN_DISTANCE_M
  const isDoubtful = isCoarse || offSiteM !== null
  return (
    <section className="flex min-w-0 flex-col gap-5 rounded-xl border bg-card p-4 md:col-span-7">
      <header className="flex items-center justify-between gap-3">
        <h3 className="font-semibold">{isNew ? 'Create Checkpoint' : 'Edit Checkpoint'}</h3>
        <IconButton size="sm" icon={X} label="Close checkpoint" onClick={editor.close} />
      </header>
      <Field label="Checkpoint Name" isRequired>
        <Input
          autoFocus
          ref={editor.nameField}
          value={checkpoint.name}
          placeholder="e.g. Main Lobby, Back Entrance"
          onChange={({ target }) => editor.rename(target.value)}
        />
      </Field>
      <ChoiceGrid
        label="Checkpoint Type"
        variant="segments"
        options={TYPE_OPTIONS}
        value={type}
        onChange={(chosen) => change(chooseType(checkpoint, chosen))}
      />
      {type === CheckpointType.QR && (
        <div className="flex flex-wrap gap-2">
          <Button icon={QrCode} disabled={!checkpoint.name} onClick={() => labels.show(checkpoint)}>
            View QR
          </Button>
          <Button icon={Printer} disabled={!checkpoint.name} onClick={() => labels.print(checkpoint)}>
            Print QR
          </Button>
        </div>
      )}
      {type === CheckpointType.NFC && <NfcTagPanel checkpoint={checkpoint} program={editor.program} />}
      {type === CheckpointType.GPS && (
        <p className="text-sm text-muted-foreground">GPS checkpoints do not require a physical QR or NFC tag.</p>
      )}
      <GpsVerification
        checkpoint={checkpoint}
        onChange={(gpsVerificationEnabled) => change({ gpsVerificationEnabled })}
      />
      <Field label="Special Instructions">
        <Textarea
          value={checkpoint.instructions ?? ''}
          placeholder="Optional notes for the guard..."
          onChange={({ target }) => change({ instructions: target.value })}
        />
      </Field>
      <CadenceField
        minutes={checkpoint.requiredCadenceMin || DEFAULT_CHECKPOINT_CADENCE_MIN}
        onChange={(requiredCadenceMin) => change({ requiredCadenceMin })}
      />
      <div className="flex flex-wrap items-center justify-between gap-3 text-sm">
        {location ? (
          <>
            <p className="flex gap-2">
              <MapPin className={classNames('size-4 shrink-0', isDoubtful ? 'text-warning' : 'text-success')} />
              <span>
                GPS Location Captured
                <span className="block font-mono text-muted-foreground">
                  {location.lat.toFixed(5)}, {location.lng.toFixed(5)}
                  {accuracyM > 0 && (
                    <span className={isCoarse ? 'text-warning' : undefined}> ±{Math.round(accuracyM)} m</span>
                  )}
                </span>
                {offSiteM !== null && (
                  <span className="block text-warning">{formatDistance(offSiteM)} from this site</span>
                )}
                {isDoubtful && <span className="text-warning">Capture it at the checkpoint</span>}
              </span>
            </p>
            <Button
              size="sm"
              variant="ghost"
              onClick={() => change({ location: undefined, gpsVerificationEnabled: false })}
            >
              Clear Location
            </Button>
          </>
        ) : (
          <Button icon={LocateFixed} isBusy={editor.capture.isBusy} onClick={() => editor.capture.run(checkpoint)}>
            Capture Current Location
          </Button>
        )}
      </div>
      <footer className="flex flex-wrap justify-end gap-3 border-t pt-4">
        {editor.question ? (
          <DiscardQuestion {...editor.question} />
        ) : (
          <>
            <Button variant="ghost" onClick={editor.close}>
              Cancel
            </Button>
            <Button disabled={!checkpoint.name} onClick={editor.commit}>
              {isNew ? 'Add Checkpoint' : 'Save Changes'}
            </Button>
          </>
        )}
      </footer>
    </section>
  )
}

interface GpsVerificationProps {
  checkpoint: Checkpoint
  onChange: (isOn: boolean) => void
}

function GpsVerification({ checkpoint, onChange }: GpsVerificationProps) {
  const isGps = checkpoint.type === CheckpointType.GPS
  const lacksLocation = !checkpoint.location && requiresGpsVerification(checkpoint)
  return (
    <div className="flex items-center justify-between gap-4 rounded-xl border p-3 text-sm">
      <div>
        <p className="font-semibold">{isGps ? 'GPS Checkpoint' : 'GPS Verification'}</p>
        <p className="text-muted-foreground">
          {isGps
            ? 'GPS checkpoints always require a location and GPS proximity validation.'
            : 'Require guard GPS proximity at scan time for this checkpoint.'}
        </p>
        {lacksLocation && (
          <p className="mt-1 text-warning">
            {isGps
              ? 'Capture a checkpoint location below before saving this checkpoint.'
              : 'Capture a checkpoint location to use GPS verification.'}
          </p>
        )}
      </div>
      {!isGps && (
        <Toggle checked={checkpoint.gpsVerificationEnabled ?? false} onChange={onChange} ariaLabel="GPS Verification" />
      )}
    </div>
  )
}
