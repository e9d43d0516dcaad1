import { expect, test } from 'vitest'
import type { LogEntry } from '../../types/log'
import type { ReportMediaItem } from '../../types/reportMedia'
import { assignSectionMedia, collectLogMedia } from './reportMedia'
import { parseReportMarkdown } from './reportParser'

const PIXEL = 'data:image/png;base64,AAAA'

test('collects what timeline entries carry as addresses', () => {
  const entry = (id: string, type: LogEntry['type'], content: string, metadata: object): LogEntry =>
    ({ id, type, content, metadata, timestamp: 5 }) as LogEntry
  const items = collectLogMedia([
    entry('a', 'INCIDENT', 'Gate open', { photos: ['https://x.test/1.jpg', 'user/2.jpg', 'javascript:alert(1)'] }),
    entry('b', 'IMAGE', '2 Images Uploaded: "back.jpg"', { images: [PIXEL, 'https://x.test/3.jpg'], image: PIXEL }),
    entry('c', 'SYSTEM', 'Check-in', { imageUrl: 'https://x.test/4.jpg', images: [PIXEL] }),
  ])
  expect(items.map(({ id, type, caption }) => [id, type, caption])).toEqual([
    ['a-photo-0', 'incident', 'Incident: Gate open...'],
    ['b-images-0', 'photo', 'back.jpg'],
    ['b-image', 'photo', 'back.jpg'],
    ['c-img', 'evidence', undefined],
  ])
})

test('spreads media over the cards and loses none', () => {
  const item = (id: string, type: ReportMediaItem['type'], caption?: string, timestamp: number | undefined = 1) =>
    ({ id, type, caption, timestamp, url: PIXEL }) as ReportMediaItem
  const photos = ['p1', 'p2', 'p3', 'p4', 'p5'].map((id) => item(id, 'photo'))
  const media = [
    item('claimed', 'incident', 'Incident: Fence panel bent outward...'),
    item('unclaimed', 'incident', 'Smoke'),
    ...photos,
    item('untimed', 'incident', undefined, 0),
  ]
  const sections = parseReportMarkdown(
    '## Incidents\n- Fence panel bent outward - north side\n## Observations\n- Calm\n## Incidents of the night\n- Smoke',
  )
  const { bySection, remaining } = assignSectionMedia(media, sections)
  expect([...bySection].map(([position, items]) => [position, items.map(({ id }) => id)])).toEqual([
    [0, ['claimed', 'unclaimed']],
    [1, ['p1', 'p2', 'p3', 'p4']],
  ])
  expect(remaining.map(({ id }) => id)).toEqual(['untimed', 'unclaimed', 'p5'])
  expect(assignSectionMedia(media, []).remaining).toEqual(media)
})
