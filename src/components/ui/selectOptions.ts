import { Children, isValidElement, type ReactNode } from 'react'

export interface SelectOption<Value extends string = string> {
  value: Value
  label: string
  disabled?: boolean
}

/** The entries of a table of labels, in its order. */
export function toOptions<Value extends string>(labels: Record<Value, string>): SelectOption<Value>[] {
  return (Object.entries(labels) as [Value, string][]).map(([value, label]) => ({ value, label }))
}

/** Reads options that are written as `<option>` elements. */
export function readOptions<Value extends string>(children: ReactNode): SelectOption<Value>[] {
  return Children.toArray(children).flatMap((child) => {
    if (!isValidElement<{ value: Value; disabled?: boolean; children?: ReactNode }>(child)) return []
    const { value, disabled, children: content } = child.props
    return [{ value, disabled, label: textOf(content) }]
  })
}

function textOf(node: ReactNode): string {
  return Children.toArray(node)
    .map((part) => (isValidElement<{ children?: ReactNode }>(part) ? textOf(part.props.children) : String(part)))
    .join('')
}
