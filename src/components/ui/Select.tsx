import { ChevronDown } from 'lucide-react'
import type { ComponentProps, FocusEventHandler, ReactNode, Ref } from 'react'
import { useMediaQuery } from '../../controllers/useMediaQuery'
import { classNames } from '../../utils/classNames'
import { isNativeApp } from '../../utils/deviceDetection'
import { DrawnSelect } from './DrawnSelect'
import { useFieldLink } from './Field'
import { type SelectLook, selectLook } from './selectLook'
import { readOptions, type SelectOption } from './selectOptions'

export interface SelectProps<Value extends string> extends SelectLook {
  value: Value | ''
  onChange: (event: { target: { value: Value } }) => void
  options?: SelectOption<Value>[]
  /** `<option>` elements, in place of `options`. */
  children?: ReactNode
  error?: boolean
  fullWidth?: boolean
  /** Takes the room left in a row. */
  flex?: boolean
  placeholder?: string
  disabled?: boolean
  /** Fixes the side to which the drawn list opens; otherwise the room decides. */
  dropDirection?: 'top' | 'bottom'
  id?: string
  name?: string
  required?: boolean
  autoFocus?: boolean
  onFocus?: FocusEventHandler<HTMLElement>
  onBlur?: FocusEventHandler<HTMLElement>
  title?: string
  'aria-label'?: string
  'aria-labelledby'?: string
  className?: string
  /** The list element of the platform, or the button that opens the drawn list. */
  ref?: Ref<HTMLElement>
}

const SMALL_OR_TOUCHED = '(width <= 48rem), (pointer: coarse)'

type FurtherAttributes = Omit<ComponentProps<'select'>, keyof SelectProps<string> | 'size'>

/** A choice from a list: the platform's own on phones, a drawn one elsewhere. */
export function Select<Value extends string = string>({
  value,
  onChange,
  options = [],
  children,
  size,
  variant,
  error,
  fullWidth = false,
  flex = false,
  placeholder = 'Select option...',
  disabled = false,
  dropDirection,
  id,
  name,
  required,
  autoFocus,
  onFocus,
  onBlur,
  title,
  'aria-label': label,
  'aria-labelledby': labelledBy,
  className,
  ref,
  ...furtherAttributes
}: SelectProps<Value> & FurtherAttributes) {
  const isSmallOrTouched = useMediaQuery(SMALL_OR_TOUCHED)
  const isNative = isSmallOrTouched || isNativeApp()
  const field = useFieldLink()
  const choices = options.length > 0 ? options : readOptions<Value>(children)
  const selected = choices.find((option) => option.value === value)
  const isNamed = label || labelledBy || title || id || field.id

  const shared = {
    ...field,
    id: id ?? field.id,
    required: undefined,
    'aria-invalid': error || field['aria-invalid'],
    'aria-label': isNamed ? label : placeholder,
    'aria-labelledby': labelledBy,
    title,
    disabled,
    autoFocus,
    onFocus,
    onBlur,
  }

  return (
    <div className={classNames('relative', fullWidth ? 'w-full' : flex ? 'min-w-0 flex-1' : 'w-45', className)}>
      {isNative ? (
        <>
          <select
            {...furtherAttributes}
            {...shared}
            ref={ref as Ref<HTMLSelectElement>}
            name={name}
            required={required ?? field.required}
            value={selected?.value ?? ''}
            onChange={(event) => onChange(event as unknown as { target: { value: Value } })}
            className={classNames(
              selectLook({ size, variant }),
              'appearance-none truncate pr-9!',
              !selected && 'text-muted-foreground',
            )}
          >
            {!selected && placeholder && !choices.some((option) => option.value === '') && (
              <option value="" disabled>
                {placeholder}
              </option>
            )}
            {choices.map((option) => (
              <option key={option.value} value={option.value} disabled={option.disabled} className="bg-raised">
                {option.label}
              </option>
            ))}
          </select>
          <ChevronDown className="pointer-events-none absolute top-1/2 right-3 size-4 -translate-y-1/2 text-muted-foreground" />
        </>
      ) : (
        <DrawnSelect
          options={choices}
          selected={selected}
          placeholder={placeholder}
          dropDirection={dropDirection}
          onSelect={(chosen) => onChange({ target: { value: chosen } })}
          triggerAttributes={shared}
          triggerRef={ref as Ref<HTMLButtonElement>}
          triggerLook={selectLook({ size, variant })}
        />
      )}
    </div>
  )
}
