import { Field } from '../../ui/Field'
import { NumberInput } from '../../ui/NumberInput'
import { Slider } from '../../ui/Slider'
import { clampCadence, MAX_CADENCE_MIN, MIN_CADENCE_MIN } from './checkpointDraft'

const SLIDER_END_MIN = 240
const HIGH_FREQUENCY_MIN = 15

interface CadenceFieldProps {
  minutes: number
  onChange: (minutes: number) => void
}

export function CadenceField({ minutes, onChange }: CadenceFieldProps) {
  return (
    <Field
      label="Check-in Cadence (Minutes)"
      hint={
        <>
          Officers must scan this checkpoint at least once every {minutes} minutes.
          {minutes <= HIGH_FREQUENCY_MIN && (
            <span className="text-warning"> High frequency - ensure this is necessary.</span>
          )}
        </>
      }
    >
      <div className="flex items-start gap-4">
        <div className="min-w-0 flex-1">
          <Slider
            label="Check-in cadence in minutes"
            min={MIN_CADENCE_MIN}
            max={SLIDER_END_MIN}
            step={5}
            isValueHidden
            value={Math.min(minutes, SLIDER_END_MIN)}
            onChange={onChange}
          />
          <div aria-hidden className="relative h-4 text-xs text-muted-foreground">
            <span className="absolute left-0">5 min</span>
            <span className="absolute left-[23.4%] -translate-x-1/2 max-sm:hidden">1 hr</span>
            <span className="absolute left-[48.9%] -translate-x-1/2">2 hr</span>
            <span className="absolute right-0">4 hr</span>
          </div>
        </div>
        <NumberInput
          className="w-24"
          min={MIN_CADENCE_MIN}
          max={MAX_CADENCE_MIN}
          step={5}
          value={minutes}
          onChange={(typed) => onChange(clampCadence(typed))}
        />
      </div>
    </Field>
  )
}
