import { classNames } from '../../../utils/classNames'

const TONES = {
  primary: 'border-primary bg-primary/10 text-primary',
  success: 'border-success bg-success/10 text-success',
}

interface FilterChipsProps {
  label: string
  options: { id: string; name: string }[]
  /** Null for all. */
  chosen: string[] | null
  onToggle: (id: string) => void
  tone?: keyof typeof TONES
}

export function FilterChips({ label, options, chosen, onToggle, tone = 'primary' }: FilterChipsProps) {
  if (options.length === 0) return null
  // One that was deleted since still narrows the report until it is taken away here.
  const deleted = (chosen ?? []).filter((id) => !options.some((option) => option.id === id))
  return (
    <fieldset>
      <legend className="mb-1.5 text-sm font-medium">{label}</legend>
      <div className="flex flex-wrap gap-2">
        {[...options, ...deleted.map((id) => ({ id, name: 'Deleted' }))].map(({ id, name }) => {
          const isChosen = chosen?.includes(id) ?? false
          return (
            <button
              key={id}
              type="button"
              aria-pressed={isChosen}
              // A field that is left chooses, too: that must not come between the press and its click.
              onMouseDown={(event) => event.preventDefault()}
              onClick={() => onToggle(id)}
              className={classNames(
                'min-h-9 max-w-full truncate rounded-full border px-3 text-sm pointer-coarse:min-h-11',
                isChosen ? TONES[tone] : 'border-border-strong text-muted-foreground',
              )}
            >
              {name}
            </button>
          )
        })}
      </div>
    </fieldset>
  )
}
