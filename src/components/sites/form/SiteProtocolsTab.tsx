import {
  DEFAULT_GEOFENCE_RADIUS_M,
  GEOFENCE_TOLERANCE_M,
  MAX_GEOFENCE_RADIUS_M,
  MIN_GEOFENCE_RADIUS_M,
} from '../../../config/constants'
import { Field } from '../../ui/Field'
import { NumberInput } from '../../ui/NumberInput'
import { Slider } from '../../ui/Slider'
import { Textarea } from '../../ui/Textarea'
import { Toggle } from '../../ui/Toggle'
import { getOrdersError } from './siteDraft'
import type { SiteForm } from './useSiteForm'

const LARGE_RADIUS_M = 500
const SLIDER_END_M = 1000

export function SiteProtocolsTab({ form }: { form: SiteForm }) {
  const { draft, change, choose, autoSave } = form
  const radiusM = draft.geofenceRadius || DEFAULT_GEOFENCE_RADIUS_M
  return (
    <div className="flex flex-col gap-6">
      <div className="grid gap-3 sm:grid-cols-2">
        <SwitchCard
          title="Require Scans"
          description="Guards must physically scan QR codes"
          isOn={draft.patrolScanRequired}
          onChange={(patrolScanRequired) => choose({ patrolScanRequired })}
        />
        <SwitchCard
          title="Indoor Site"
          description="Relaxes GPS accuracy requirements"
          isOn={draft.isIndoorSite ?? false}
          onChange={(isIndoorSite) => choose({ isIndoorSite })}
        />
      </div>
      <Field
        label="Geofence Radius (Meters)"
        hint={
          <>
            Guards are considered "on-site" within this radius from the site center. Default: 150m.
            {radiusM > LARGE_RADIUS_M && (
              <span className="text-warning">
                {' '}
                Large radius - off-site alerts will trigger at {radiusM + GEOFENCE_TOLERANCE_M}m
              </span>
            )}
          </>
        }
      >
        <div className="flex items-center gap-4">
          <Slider
            label="Geofence radius in meters"
            className="flex-1"
            isValueHidden
            min={MIN_GEOFENCE_RADIUS_M}
            max={SLIDER_END_M}
            step={25}
            value={Math.min(radiusM, SLIDER_END_M)}
            onChange={(geofenceRadius) => change({ geofenceRadius })}
            onCommit={autoSave}
          />
          <NumberInput
            className="w-28"
            trailing="m"
            min={MIN_GEOFENCE_RADIUS_M}
            max={MAX_GEOFENCE_RADIUS_M}
            value={radiusM}
            onChange={(typed) => {
              if (typed >= MIN_GEOFENCE_RADIUS_M && typed <= MAX_GEOFENCE_RADIUS_M) change({ geofenceRadius: typed })
            }}
            onBlur={autoSave}
          />
        </div>
      </Field>
      <Field label="Standing Orders" error={getOrdersError(draft)}>
        <Textarea
          rows={6}
          value={draft.instructions}
          placeholder="Enter detailed instructions for guards..."
          onChange={({ target }) => change({ instructions: target.value })}
          onBlur={autoSave}
        />
      </Field>
    </div>
  )
}

interface SwitchCardProps {
  title: string
  description: string
  isOn: boolean
  onChange: (isOn: boolean) => void
}

/** Turns with a press anywhere on it. */
function SwitchCard({ title, description, isOn, onChange }: SwitchCardProps) {
  return (
    <div className="relative flex items-center justify-between gap-4 rounded-xl border bg-card p-4 hover:bg-muted/40 [&_button]:static [&_button]:after:inset-0">
      <div className="min-w-0">
        <p className="text-sm font-semibold">{title}</p>
        <p className="text-sm text-muted-foreground">{description}</p>
      </div>
      <Toggle checked={isOn} onChange={onChange} ariaLabel={title} />
    </div>
  )
}
