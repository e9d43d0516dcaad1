import type { LogEntry } from '../../types/log'
import type { ReportMediaItem } from '../../types/reportMedia'
import { isMediaUrl } from '../storedPictures'
import { classifyIncidentLine } from './reportLines'
import type { ReportSection } from './reportParser'

const MAX_OBSERVATION_PHOTOS = 4
const CAPTION_LENGTH = 50
const MATCHED_TITLE_LENGTH = 20

/** Where a report's media appear: by section position, and what is left for the closing gallery. */
export interface SectionMedia {
  bySection: Map<number, ReportMediaItem[]>
  remaining: ReportMediaItem[]
}

/** The media that timeline entries carry as addresses; what lies in storage must be signed by the media resolver. */
export function collectLogMedia(entries: LogEntry[]): ReportMediaItem[] {
  return entries.flatMap((entry) => {
    const isIncident = entry.type === 'INCIDENT'
    const { photos, imageUrl, images, image } = entry.metadata ?? {}
    const toItem = (id: string, url: unknown, type: ReportMediaItem['type'], caption?: string) =>
      typeof url === 'string' && isMediaUrl(url)
        ? [{ id: `${entry.id}-${id}`, url, timestamp: entry.timestamp, type, caption }]
        : []

    const incidentCaption = isIncident ? `Incident: ${entry.content.slice(0, CAPTION_LENGTH)}...` : undefined
    const items = [
      ...toList(photos).flatMap((url, i) =>
        toItem(`photo-${i}`, url, isIncident ? 'incident' : 'photo', incidentCaption),
      ),
      ...toItem('img', imageUrl, isIncident ? 'incident' : 'evidence'),
    ]
    if (entry.type !== 'IMAGE') return items
    const caption = readUploadCaption(entry.content)
    return [
      ...items,
      ...toList(images).flatMap((url, i) => (isDataAddress(url) ? toItem(`images-${i}`, url, 'photo', caption) : [])),
      ...(isDataAddress(image) ? toItem('image', image, 'photo', caption) : []),
    ]
  })
}

/** Incident pictures go to the first incidents card, a few photos to each observations card. */
export function assignSectionMedia(media: ReportMediaItem[], sections: ReportSection[]): SectionMedia {
  const bySection = new Map<number, ReportMediaItem[]>()
  if (sections.length === 0) return { bySection, remaining: media }
  const timed = media.filter(({ timestamp }) => timestamp)
  const assigned = new Set<ReportMediaItem>()
  const shown = new Set<ReportMediaItem>()
  for (const [position, { type, content }] of sections.entries()) {
    const free = timed.filter((item) => item.type === MEDIA_TYPE_OF_SECTION[type] && !assigned.has(item))
    const items = type === 'observations' ? free.slice(0, MAX_OBSERVATION_PHOTOS) : free
    if (items.length > 0) bySection.set(position, items)
    for (const item of items) {
      assigned.add(item)
      // A card of incidents shows only pictures that one of its lines claims; the gallery has the others.
      if (type !== 'incidents' || isClaimed(item, content)) shown.add(item)
    }
  }
  const untimed = media.filter(({ timestamp }) => !timestamp)
  return { bySection, remaining: [...untimed, ...timed.filter((item) => !shown.has(item))] }
}

/** The pictures whose caption begins to tell what the incident line tells. */
export function selectIncidentMedia(media: ReportMediaItem[], title: string): ReportMediaItem[] {
  const beginning = title.slice(0, MATCHED_TITLE_LENGTH)
  return beginning ? media.filter(({ caption }) => caption?.includes(beginning)) : []
}

const MEDIA_TYPE_OF_SECTION: Partial<Record<ReportSection['type'], ReportMediaItem['type']>> = {
  incidents: 'incident',
  observations: 'photo',
}

function isClaimed(item: ReportMediaItem, lines: string[]): boolean {
  return lines.some((line) => selectIncidentMedia([item], classifyIncidentLine(line).title).length > 0)
}

function readUploadCaption(content: string): string | undefined {
  return content.replace(/^(Image Uploaded|\d+ Images Uploaded): "/, '').replace(/"$/, '') || undefined
}

function isDataAddress(value: unknown): value is string {
  return typeof value === 'string' && value.startsWith('data:')
}

function toList(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}
