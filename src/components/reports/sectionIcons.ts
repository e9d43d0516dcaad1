import {
  ClipboardList,
  History,
  Lightbulb,
  LocateFixed,
  NotebookPen,
  ScanLine,
  ShieldCheck,
  TriangleAlert,
} from 'lucide-react'
import type { Icon } from '../ui/icon'

// The first hit decides.
const ICON_WORDS: [RegExp, Icon][] = [
  [/executive|summary/, ClipboardList],
  [/compliance|patrol/, ShieldCheck],
  [/incident/, TriangleAlert],
  [/observation/, NotebookPen],
  [/recommendation|action/, Lightbulb],
  [/timeline|shift/, History],
  [/checkpoint|scan/, ScanLine],
  [/location|gps/, LocateFixed],
]

export function getSectionIcon(title: string): Icon {
  return ICON_WORDS.find(([words]) => words.test(title.toLowerCase()))?.[1] ?? ClipboardList
}
