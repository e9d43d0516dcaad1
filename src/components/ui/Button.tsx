import { LoaderCircle } from 'lucide-react'
import type { ComponentProps, MouseEvent } from 'react'
import { classNames } from '../../utils/classNames'
import { BUTTON_LOOKS, BUTTON_SIZES, type ButtonSize, type ButtonVariant, ICON_BUTTON_SIZES } from './buttonLooks'
import type { Icon } from './icon'

interface SharedProps {
  variant?: ButtonVariant
  size?: ButtonSize
  /** Turns a wheel and takes no further press. The wheel takes the icon's place or, without one, that of the label. */
  isBusy?: boolean
  /** What it acts on, for people who hear "Delete" once for each row. The button itself shows a plain text. */
  subject?: string
}

interface ButtonProps extends ComponentProps<'button'>, SharedProps {
  icon?: Icon
  /** After the label; gone while the button is busy. */
  trailingIcon?: Icon
}

export function Button({
  variant = 'secondary',
  size = 'md',
  isBusy = false,
  icon,
  trailingIcon: TrailingIcon,
  subject,
  className,
  children,
  ...others
}: ButtonProps) {
  const LeadingIcon = isBusy && icon ? LoaderCircle : icon
  return (
    <button
      type="button"
      aria-label={subject && `${children} ${subject}`}
      {...others}
      {...(isBusy && BUSY)}
      className={classNames(BUTTON_LOOKS[variant], BUTTON_SIZES[size], className)}
    >
      {LeadingIcon && <LeadingIcon className={classNames('size-4 shrink-0', isBusy && 'animate-spin')} />}
      {isBusy && !icon ? (
        <>
          <LoaderCircle className="absolute size-5 animate-spin" />
          <span className="flex min-w-0 items-center gap-2 opacity-0">{children}</span>
        </>
      ) : (
        children
      )}
      {TrailingIcon && <TrailingIcon className={classNames('size-4 shrink-0', isBusy && 'invisible')} />}
    </button>
  )
}

interface IconButtonProps extends Omit<ComponentProps<'button'>, 'children' | 'aria-label'>, SharedProps {
  icon: Icon
  /** What the button does, for people who do not see the icon. */
  label: string
}

export function IconButton({
  variant = 'ghost',
  size = 'md',
  isBusy = false,
  icon,
  label,
  subject,
  className,
  ...others
}: IconButtonProps) {
  const ShownIcon = isBusy ? LoaderCircle : icon
  return (
    <button
      type="button"
      title={label}
      {...others}
      {...(isBusy && BUSY)}
      aria-label={subject ? `${label} ${subject}` : label}
      className={classNames(BUTTON_LOOKS[variant], ICON_BUTTON_SIZES[size], className)}
    >
      <ShownIcon className={classNames('size-5', isBusy && 'animate-spin')} />
    </button>
  )
}

/** Not `disabled`, which would take the focus away from the person who pressed it. */
const BUSY = {
  'aria-disabled': true,
  'aria-busy': true,
  onClick: (event: MouseEvent) => event.preventDefault(),
}
