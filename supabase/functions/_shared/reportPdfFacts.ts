import type { Column, Content, TableCell } from 'pdfmake/interfaces'
import type {
  CheckpointVisit,
  ReportActivity,
  ReportIncident,
  StructuredReportData,
} from '../../../src/types/structuredReport.ts'
import { splitIntoBatches } from '../../../src/utils/batches.ts'
import { tellColleagueIncidents, tellColleagueScans } from '../../../src/utils/reports/compliance.ts'
import { type IncidentMedium, PENDING_FILES } from '../../../src/utils/reports/incidentMedia.ts'
import { listMissedCheckpoints } from '../../../src/utils/reports/patrolRounds.ts'
import { tellLateRounds } from '../../../src/utils/reports/reportLines.ts'
import {
  BAD,
  clean,
  cleanForRows,
  FAINT,
  GOOD,
  INK,
  LINE,
  label,
  PAGE_WIDTH,
  titled,
  titledTable,
  WARNING,
} from './pdfParts.ts'
import type { ReportClock } from './reportClock.ts'
import type { PaperMedium } from './reportPdf.ts'
import { toWord } from './toWord.ts'

// What the shift's records say, with the photos where they belong.

const CARD_PADDING = 8
const PICTURE_GAP = 8
const PICTURES_OF_INCIDENT_IN_ROW = 5
const PICTURES_IN_ROW = 3
const ROUNDS_IN_TABLE = 5

export function layOutIncidents(
  { incidents, colleagueIncidentCount }: Pick<StructuredReportData, 'incidents' | 'colleagueIncidentCount'>,
  media: IncidentMedium<PaperMedium>[][],
  clock: ReportClock,
): Content {
  const others = colleagueIncidentCount
    ? [{ text: tellColleagueIncidents(colleagueIncidentCount), color: WARNING }]
    : []
  if (incidents.length === 0) {
    return titled('Incidents', [{ text: 'No incidents reported during this shift', color: GOOD }, ...others])
  }
  const cards = incidents.map((incident, i): Content => {
    const photos = (media[i] ?? []).filter(({ dataUrl }) => dataUrl)
    const [firstRow, ...rows] = layOutPictures(
      photos,
      PICTURES_OF_INCIDENT_IN_ROW,
      PAGE_WIDTH - 2 * CARD_PADDING,
      ({ label }) => [label],
    )
    const texts = describeIncident(incident, i, clock)
    if (firstRow) texts.at(-1)?.push(firstRow)
    return {
      table: {
        widths: ['*'],
        dontBreakRows: true,
        body: [...texts.map((stack) => [{ stack }]), ...rows.map((row) => [row])],
      },
      layout: {
        hLineColor: () => LINE,
        vLineColor: () => LINE,
        hLineWidth: (line, { table }) => (line === 0 || line === table.body.length ? 0.75 : 0),
        vLineWidth: () => 0.75,
        paddingLeft: () => CARD_PADDING,
        paddingRight: () => CARD_PADDING,
        paddingTop: (row) => (row === 0 ? 7 : 0),
        paddingBottom: () => 5,
      },
      margin: [0, 0, 0, 8],
    }
  })
  return titled(`Incidents (${incidents.length})`, [...cards, ...others])
}

/** In rows, of which only long texts need more than one. */
function describeIncident(incident: ReportIncident, position: number, clock: ReportClock): Content[][] {
  const { category, severity, timestamp, description, actionTaken = '', isUploadPending } = incident
  const head: Content = {
    columns: [
      {
        width: '*',
        text: [
          { text: `${position + 1}   `, color: FAINT },
          { text: clean(category), bold: true, color: INK },
          { text: `   ${clean(severity)}`, bold: true, color: severityColor(severity) },
        ],
      },
      { width: 'auto', text: clock.time(timestamp), color: FAINT },
    ],
  }
  const [words = '', ...moreWords] = cleanForRows(description)
  const [action, ...moreActions] = cleanForRows(actionTaken)
  const rows: Content[][] = [
    [head, { text: words, color: INK, margin: [0, 2, 0, 0] }],
    ...moreWords.map((text) => [{ text, color: INK }]),
  ]
  if (action) rows.at(-1)?.push({ ...label('Action Taken'), margin: [0, 5, 0, 1] }, { text: action })
  rows.push(...moreActions.map((text) => [{ text }]))
  if (isUploadPending) rows.at(-1)?.push({ text: PENDING_FILES, color: WARNING })
  return rows
}

/** No row may grow longer than a page. */
const MAX_CAPTION_LENGTH = 1000

/** Photos without an incident; those of one upload share their words. */
export function layOutPhotos(media: PaperMedium[], clock: ReportClock): Content {
  const photos = media.filter(({ dataUrl }) => dataUrl)
  if (photos.length === 0) return []
  const rows = layOutPictures(photos, PICTURES_IN_ROW, PAGE_WIDTH, ({ caption, timestamp }, i) => {
    const before = photos[i - 1]
    const isSame = before?.timestamp === timestamp && before.caption === caption
    return [clock.time(timestamp), isSame ? '' : shorten(caption ?? '', MAX_CAPTION_LENGTH)]
  })
  return titled(`Photos (${photos.length})`, rows)
}

function layOutPictures<M extends PaperMedium>(
  photos: M[],
  countInRow: number,
  roomWidth: number,
  describe: (photo: M, position: number) => string[],
): Content[] {
  const width = (roomWidth - PICTURE_GAP * (countInRow - 1)) / countInRow
  const cells = photos.map(
    (photo, i): Column => ({
      width,
      stack: [
        { image: photo.dataUrl ?? '', fit: [width, width * 0.75] },
        { text: clean(describe(photo, i).join('\n')), fontSize: 7.5, color: FAINT, margin: [0, 3, 0, 0] },
      ],
    }),
  )
  return splitIntoBatches(cells, countInRow).map(
    (columns): Content => ({ columns, columnGap: PICTURE_GAP, unbreakable: true, margin: [0, 7, 0, 0] }),
  )
}

export function layOutCheckpointLog(facts: StructuredReportData, clock: ReportClock): Content {
  const { visits, scannedByColleagues } = facts
  const lateness = tellLateRounds(facts)
  const remarks: Content[] = [
    scannedByColleagues ? { text: clean(tellColleagueScans(scannedByColleagues)), color: FAINT } : [],
    lateness ? { text: lateness, color: WARNING } : [],
  ]
  if (visits.length === 0) return scannedByColleagues ? titled('Checkpoint Log', remarks) : []
  return [layOutVisits(facts, clock), { stack: remarks, margin: [0, 4, 0, 0] }]
}

function layOutVisits(facts: StructuredReportData, clock: ReportClock): Content {
  const { checkpoints, visits, scannedByColleagues } = facts
  const verified = checkpoints.filter((scan) => scan.verified).length
  const title = `Checkpoint Log (${verified} of ${visits.length} verified)`
  if (checkpoints.length === 0) {
    const missed = listMissedCheckpoints(visits).join(', ')
    const text = scannedByColleagues ? `Missed: ${missed}` : `No checkpoints scanned${missed ? `: ${missed}` : ''}`
    return titled(title, [{ text: clean(text), color: missed ? WARNING : FAINT }])
  }
  const rounds = Array.from({ length: visits[0]?.rounds.length ?? 0 }, (_, i) => i)
  return splitIntoBatches(rounds, ROUNDS_IN_TABLE).map((part, table) => {
    // Once is enough for those that nobody came to.
    const shown = visits.filter(({ rounds: times }) => table === 0 || part.some((i) => times[i]?.length))
    const rows = shown.map(({ name, scanMethod, rounds: times }): TableCell[] => {
      const count = times.flat().length
      return [
        { text: clean(name), color: INK },
        clean(scanMethod),
        count === 0 ? { text: 'Missed', color: WARNING, bold: true } : `${count}×`,
        ...part.map((i) => writeRound(times[i], clock)),
      ]
    })
    const names = ['Checkpoint', 'Type', 'Visits', ...part.map((i) => `Round ${i + 1}`)]
    return titledTable(title, ['*', 34, 44, ...part.map(() => 56)], names, rows)
  })
}

function writeRound(round: CheckpointVisit[] = [], clock: ReportClock): TableCell {
  if (round.length === 0) return { text: '–', color: FAINT }
  return {
    stack: round.map(({ timestamp, doubt }) => {
      const time = clock.time(timestamp)
      return doubt ? { text: `${time}\nunverified, ${doubt}`, color: WARNING } : { text: time, color: GOOD }
    }),
  }
}

interface PaperActivity extends Pick<ReportActivity, 'timestamp' | 'content'> {
  type: string
}

/** With the words of photos and videos below which they don't stand: of those that paper can't show, and long ones. */
export function addMediaWords(entries: ReportActivity[], media: PaperMedium[]): PaperActivity[] {
  const told = new Set([
    ...entries.map(({ timestamp }) => timestamp),
    ...media.flatMap(({ dataUrl, caption = '', timestamp }) =>
      dataUrl && caption.length <= MAX_CAPTION_LENGTH ? timestamp : [],
    ),
  ])
  const untold = media.flatMap(({ timestamp, caption, isVideo }): PaperActivity[] => {
    if (!caption || told.has(timestamp)) return []
    told.add(timestamp)
    return [{ timestamp, type: isVideo ? 'VIDEO' : 'PHOTO', content: caption }]
  })
  return [...entries, ...untold].sort((one, other) => one.timestamp - other.timestamp)
}

export function layOutActivity(entries: PaperActivity[], clock: ReportClock): Content {
  if (entries.length === 0) return []
  const rows = entries.flatMap(({ timestamp, type, content }): TableCell[][] => {
    const [words = '', ...moreWords] = cleanForRows(content)
    const name = { text: toWord(type.replaceAll('_', ' ')), bold: true, color: INK }
    return [[clock.time(timestamp), name, words], ...moreWords.map((text) => ['', '', text])]
  })
  return titledTable(`Patrol Activity (${entries.length})`, [56, 70, '*'], ['Time', 'Entry', 'Details'], rows)
}

function severityColor(severity: string): string {
  if (severity === 'CRITICAL' || severity === 'HIGH') return BAD
  return severity === 'MEDIUM' ? WARNING : GOOD
}

function shorten(text: string, length: number): string {
  return text.length > length ? `${text.slice(0, length - 1)}…` : text
}
