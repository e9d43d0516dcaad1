import {
  Camera,
  CloudSun,
  DoorOpen,
  Eye,
  Film,
  HardHat,
  Images,
  MapPin,
  MapPinCheck,
  MapPinOff,
  MessageSquare,
  NotebookPen,
  ScanLine,
  Sparkles,
  Wrench,
} from 'lucide-react'
import { type LogEntry, LogEntryType } from '../../types/log'
import { capitalize } from '../../utils/capitalize'
import { findEntryFiles } from '../../utils/entryMedia'
import type { Icon } from '../ui/icon'
import { INCIDENT_CATEGORY_STYLES } from '../ui/incidentStyles'
import {
  type EntryKind,
  findObservationCategory,
  isCheckIn,
  isPlaceVerified,
  readMetadata,
  readOffSiteDistance,
} from './entryRules'

interface EntryHeading {
  icon: Icon
  text: string
}

const OBSERVATION_ICONS: Record<string, Icon> = {
  weather: CloudSun,
  suspicious: Eye,
  maintenance: Wrench,
  access: DoorOpen,
  safety: HardHat,
}

/** What kind of entry it is, over its words. */
export function findHeading(entry: LogEntry, kind: EntryKind): EntryHeading | null {
  switch (entry.type) {
    case LogEntryType.SCAN:
      return { icon: ScanLine, text: 'Checkpoint Scanned' }
    case LogEntryType.ANALYSIS:
      return { icon: Sparkles, text: 'AI Analysis' }
    case LogEntryType.OBSERVATION: {
      const category = findObservationCategory(entry)
      return { icon: OBSERVATION_ICONS[category ?? ''] ?? NotebookPen, text: `${capitalize(category ?? 'note')} Log` }
    }
    case LogEntryType.CHAT:
      return kind === 'officer'
        ? { icon: NotebookPen, text: 'General Note' }
        : { icon: MessageSquare, text: 'AI Response' }
    case LogEntryType.IMAGE: {
      const { pictures, videos } = findEntryFiles(entry)
      if (videos.length === 0) return { icon: Camera, text: 'Photo Evidence' }
      return pictures.length > 0 ? { icon: Images, text: 'Media Evidence' } : { icon: Film, text: 'Video Evidence' }
    }
    case LogEntryType.INCIDENT: {
      if (!entry.metadata) return null
      const category = String(readMetadata(entry).category ?? 'OTHER')
      const known = Object.entries(INCIDENT_CATEGORY_STYLES).find(([name]) => name === category)?.[1]
      return { icon: (known ?? INCIDENT_CATEGORY_STYLES.OTHER).icon, text: `${category} Report` }
    }
    default: {
      if (!isCheckIn(entry)) return null
      const distance = readOffSiteDistance(entry)
      if (distance) return { icon: MapPinOff, text: `Checked In ${distance} Away` }
      return isPlaceVerified(entry)
        ? { icon: MapPinCheck, text: 'Location Verified' }
        : { icon: MapPin, text: 'Checked In' }
    }
  }
}
