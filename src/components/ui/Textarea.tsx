import type { ComponentProps } from 'react'
import { classNames } from '../../utils/classNames'
import { useFieldLink } from './Field'
import { FIELD_LOOK } from './fieldLook'

interface TextareaProps extends ComponentProps<'textarea'> {
  error?: boolean
}

export function Textarea({ error = false, className, ...others }: TextareaProps) {
  return (
    <textarea
      rows={4}
      {...useFieldLink()}
      {...(error && { 'aria-invalid': true })}
      {...others}
      className={classNames(FIELD_LOOK, 'block w-full resize-none px-4 py-3 leading-relaxed', className)}
    />
  )
}
