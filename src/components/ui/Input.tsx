import type { ComponentProps, ReactNode } from 'react'
import { classNames } from '../../utils/classNames'
import { useFieldLink } from './Field'
import { FIELD_LOOK } from './fieldLook'
import type { Icon } from './icon'

interface InputProps extends ComponentProps<'input'> {
  icon?: Icon
  /** At the right end: a unit, or an `IconButton`. */
  trailing?: ReactNode
}

export function Input({ icon: LeadingIcon, trailing, className, ...others }: InputProps) {
  return (
    <div className={classNames('relative min-w-0', className)}>
      {LeadingIcon && (
        <LeadingIcon className="pointer-events-none absolute top-1/2 left-3 size-4 -translate-y-1/2 text-muted-foreground" />
      )}
      <input
        {...useFieldLink()}
        {...others}
        className={classNames(FIELD_LOOK, 'h-11 w-full', LeadingIcon ? 'pl-9.5' : 'pl-3', trailing ? 'pr-12' : 'pr-3')}
      />
      {trailing && (
        <div className="absolute inset-y-0 right-1 flex min-w-9 items-center justify-center text-sm text-muted-foreground">
          {trailing}
        </div>
      )}
    </div>
  )
}
