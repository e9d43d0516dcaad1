import { Phone } from 'lucide-react'
import type { AdminAlert } from '../../types/alert'
import { classNames } from '../../utils/classNames'
import { BUTTON_LOOKS, ICON_BUTTON_SIZES } from '../ui/buttonLooks'

interface CallOfficerProps {
  alert: AdminAlert
  size?: keyof typeof ICON_BUTTON_SIZES
}

/** Rings up whom the alert is about, by the number that came with it. */
export function CallOfficer({ alert: { metadata }, size = 'md' }: CallOfficerProps) {
  const phone = typeof metadata?.phone === 'string' ? metadata.phone : ''
  if (!phone) return <p className="w-16 self-center text-xs text-muted-foreground">No number stored</p>
  return (
    <a
      href={`tel:${phone}`}
      aria-label="Call officer"
      title="Call officer"
      className={classNames(BUTTON_LOOKS.secondary, ICON_BUTTON_SIZES[size])}
    >
      <Phone className="size-5" />
    </a>
  )
}
