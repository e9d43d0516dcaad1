import type { ComponentType } from 'react'

/** An icon as the kit takes it: `icon={MapPin}`, drawn and sized by the component that it is given to. */
export type Icon = ComponentType<{ className?: string }>
