import { Bell, CircleEllipsis, Flame, HardHat, HeartPulse, Package, ShieldAlert, Wrench } from 'lucide-react'
import type { IncidentCategory } from '../../types/log'
import type { Icon } from './icon'

export const INCIDENT_CATEGORY_STYLES: Record<IncidentCategory, { label: string; icon: Icon }> = {
  SECURITY: { label: 'Security', icon: ShieldAlert },
  MEDICAL: { label: 'Medical', icon: HeartPulse },
  FIRE: { label: 'Fire', icon: Flame },
  MAINTENANCE: { label: 'Maintenance', icon: Wrench },
  SAFETY: { label: 'Safety', icon: HardHat },
  PROPERTY: { label: 'Property', icon: Package },
  NOTICE: { label: 'Notice', icon: Bell },
  OTHER: { label: 'Other', icon: CircleEllipsis },
}
