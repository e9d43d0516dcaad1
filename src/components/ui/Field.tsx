import { createContext, type ReactNode, useContext, useId } from 'react'
import { classNames } from '../../utils/classNames'

interface FieldProps {
  label: string
  hint?: ReactNode
  /** What is wrong with the entry; stands in place of the hint. */
  error?: string | null
  isRequired?: boolean
  /** Fixed ids, for password managers and tests; without them the field makes its own. */
  id?: string
  messageId?: string
  /** A link at the right of the label. */
  labelAction?: ReactNode
  /** One control of the kit, which finds its label and messages by itself. */
  children: ReactNode
  className?: string
}

interface FieldLink {
  id: string
  'aria-describedby': string | undefined
  'aria-invalid': true | undefined
  required: boolean | undefined
}

const FieldContext = createContext<FieldLink | null>(null)

/** Label, control and message of one entry. */
export function Field({
  label,
  hint,
  error,
  isRequired,
  id: givenId,
  messageId: givenMessageId,
  labelAction,
  children,
  className,
}: FieldProps) {
  const ownId = useId()
  const id = givenId ?? ownId
  const messageId = givenMessageId ?? `${id}-message`
  const message = error || hint
  const link: FieldLink = {
    id,
    'aria-describedby': message ? messageId : undefined,
    'aria-invalid': error ? true : undefined,
    required: isRequired,
  }
  return (
    <div className={classNames('relative flex min-w-0 flex-col gap-1.5', className)}>
      <label htmlFor={id} className="self-start text-sm font-medium">
        {label}
        {isRequired && (
          <span aria-hidden className="ml-0.5 text-destructive">
            *
          </span>
        )}
      </label>
      <FieldContext value={link}>{children}</FieldContext>
      {/* After the control in the page's order: the keyboard comes to the entry first. */}
      {labelAction && <div className="absolute top-0 right-0 text-sm enlarged:static">{labelAction}</div>}
      {message && (
        <p id={messageId} className={classNames('text-sm', error ? 'text-destructive' : 'text-muted-foreground')}>
          {message}
        </p>
      )}
    </div>
  )
}

/** The attributes that tie a control to the `Field` around it; none outside one. */
export function useFieldLink(): Partial<FieldLink> {
  return useContext(FieldContext) ?? NO_FIELD
}

const NO_FIELD = {}
