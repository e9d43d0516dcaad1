import { Camera, Footprints, MapPin, MessageSquareText, ScanLine, ShieldAlert, Sparkles } from 'lucide-react'
import { MediaStrip, MediaTile } from '../MediaStrip'
import { SeverityMark } from '../SeverityMark'
import type { TimelineEntry } from '../Timeline'

const MINUTE_MS = 60_000

const PICTURES = ['/pwa-192x192.png', '/logo.svg']

const photos = (
  <MediaStrip label="Photos">
    {PICTURES.map((picture, index) => (
      <MediaTile key={picture} label={`View image ${index + 1} of ${PICTURES.length}`} onOpen={() => {}}>
        <img src={picture} alt={`Evidence ${index + 1}`} />
      </MediaTile>
    ))}
    <MediaTile isVideo label="Play video" onOpen={() => {}} />
  </MediaStrip>
)

const SAMPLES: Omit<TimelineEntry, 'id' | 'time'>[] = [
  { icon: ScanLine, label: 'Scan', text: 'North Gate', tone: 'success', trailing: '4 m away' },
  {
    icon: ShieldAlert,
    label: 'Incident',
    text: 'White pickup forced the cold storage gate',
    tone: 'destructive',
    trailing: <SeverityMark severity="HIGH" className="text-xs!" />,
    details: photos,
  },
  { icon: MessageSquareText, label: 'Note', text: 'Driver of the last delivery signed out at the front desk.' },
  { icon: ScanLine, label: 'Scan', text: 'Loading dock', tone: 'success', trailing: '11 m away' },
  { icon: Camera, label: 'Photo', text: 'Broken lamp in the north stair', details: photos },
  { icon: Sparkles, label: 'Analysis', text: 'The lamp is out; the stair is dark below level 2.', tone: 'primary' },
  { icon: MapPin, label: 'Check-in', text: 'Location status confirmed via GPS.', tone: 'primary' },
  { icon: Footprints, label: 'Patrol', text: 'Walk ended after 24 minutes with 6 entries', tone: 'success' },
]

/** Newest first, nine minutes apart. */
export function makePatrolEntries(count: number): TimelineEntry[] {
  const now = Date.now()
  return Array.from({ length: count }, (_, index) => ({
    ...(SAMPLES[index % SAMPLES.length] as (typeof SAMPLES)[number]),
    id: String(index),
    time: now - index * 9 * MINUTE_MS,
  }))
}
