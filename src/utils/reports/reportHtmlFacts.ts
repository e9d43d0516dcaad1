import type { ReportMediaItem } from '../../types/reportMedia'
import type {
  CheckpointVisit,
  CheckpointVisits,
  LateEntry,
  ReportActivity,
  ReportIncident,
  StructuredReportData,
} from '../../types/structuredReport'
import { splitIntoBatches } from '../batches'
import { toHtml } from '../escapeHtml'
import { COUNTED_ONCE, tellColleagueScans } from './compliance'
import { ACTION_LABELS } from './fieldEvents'
import { type IncidentMedium, PENDING_FILES } from './incidentMedia'
import { listMissedCheckpoints } from './patrolRounds'
import { tellLateRounds } from './reportLines'
import { describeLateEntries, LATE_ENTRIES_TITLE } from './reportState'

// What the shift's records say on the printable page, with the photos where they belong.

/** With its id, a photo finds its incident. */
export type PageMedium = Pick<ReportMediaItem, 'url' | 'caption' | 'isVideo'> & Partial<Pick<ReportMediaItem, 'id'>>

/** As markup. */
type FormatTime = (time: number) => string

const ROUNDS_IN_TABLE = 6
const METHOD_LOOKS = new Map([
  ['NFC', 'amber'],
  ['GPS', 'green'],
])

export function renderCheckpoints(data: StructuredReportData, formatTime: FormatTime): string {
  const { visits, scannedByColleagues } = data
  const lateness = tellLateRounds(data)
  const missed = listMissedCheckpoints(visits)
  const warning = `⚠ ${missed.length} checkpoint(s) not scanned during this shift: ${missed.join(', ')}`
  return renderSection(
    'Checkpoint Log',
    `${renderRounds(visits, formatTime)}
${missed.length > 0 ? `<p class="warn"><b>${toHtml(warning)}</b></p><p>${COUNTED_ONCE}</p>` : ''}
${lateness ? `<p class="warn">${lateness}</p>` : ''}
${scannedByColleagues ? `<p>${toHtml(tellColleagueScans(scannedByColleagues))}</p>` : ''}`,
  )
}

function renderRounds(visits: CheckpointVisits[], formatTime: FormatTime): string {
  const rounds = (visits[0]?.rounds ?? []).map((_, i) => i)
  const renderVisit = ({ timestamp, doubt }: CheckpointVisit) => {
    const time = formatTime(timestamp)
    return doubt
      ? `<span class="warn">${time}<br>unverified, ${toHtml(doubt)}</span>`
      : `<span class="good">${time}</span>`
  }
  const renderRound = (round: CheckpointVisit[] = []) => `<td>${round.map(renderVisit).join('<br>') || '–'}</td>`
  return splitIntoBatches(rounds, ROUNDS_IN_TABLE)
    .map((part) => {
      const rows = visits.map(({ name, scanMethod, rounds: times }) => {
        const count = times.flat().length
        return `<tr>
<td><b>${toHtml(name)}</b></td>
<td>${renderMethod(scanMethod)}</td>
${count > 0 ? `<td>${count}×</td>` : '<td class="warn">Missed</td>'}${part.map((i) => renderRound(times[i])).join('')}
</tr>`
      })
      const heads = ['Checkpoint', 'Type', 'Visits', ...part.map((i) => `Round ${i + 1}`)]
      return renderTable(heads, rows)
    })
    .join('')
}

function renderMethod(method: string): string {
  return `<span class="badge ${METHOD_LOOKS.get(method) ?? 'cyan'}">${toHtml(method)}</span>`
}

function renderTable(heads: string[], rows: string[]): string {
  return `<table>
<thead><tr>${heads.map((head) => `<th>${head}</th>`).join('')}</tr></thead>
<tbody>${rows.join('')}</tbody>
</table>`
}

export function renderLateEntries(entries: LateEntry[], timezone?: string): string {
  const lines = describeLateEntries(entries, timezone).map((line) => `<p class="warn">${toHtml(line)}</p>`)
  return renderSection(LATE_ENTRIES_TITLE, lines.join(''))
}

const SEVERITY_LOOKS = new Map([
  ['CRITICAL', 'bad'],
  ['HIGH', 'bad'],
  ['MEDIUM', 'warn'],
])

export function renderIncidents(
  incidents: ReportIncident[],
  media: IncidentMedium<PageMedium>[][],
  formatTime: FormatTime,
): string {
  const cards = incidents.map(
    ({ timestamp, category, severity, description, actionTaken, isUploadPending }, i) => `<article class="incident">
<p class="line"><span>${i + 1}</span><b>${toHtml(category)}</b> <b class="${SEVERITY_LOOKS.get(severity) ?? 'good'}">${toHtml(severity)}</b><time>${formatTime(timestamp)}</time></p>
<p>${toHtml(description)}</p>
${actionTaken ? `<p class="label">Action Taken</p><p>${toHtml(actionTaken)}</p>` : ''}
${media[i]?.length ? `<div class="media">${media[i].map((item) => renderMedium(item, item.label)).join('')}</div>` : ''}
${isUploadPending ? `<p class="warn">${toHtml(PENDING_FILES)}</p>` : ''}
</article>`,
  )
  return renderSection(`Incidents (${incidents.length})`, cards.join(''))
}

const ACTIVITY_LOOKS = new Map<string, string>([
  ['INCIDENT', 'red'],
  ['ALERT', 'amber'],
  ['SCAN', 'cyan'],
  ['OBSERVATION', 'green'],
])

export function renderActivity(entries: ReportActivity[], formatTime: FormatTime): string {
  const cards = entries.map(
    (entry) => `<article class="activity ${ACTIVITY_LOOKS.get(entry.type) ?? 'grey'}">
<p class="line"><b>${toHtml(activityLabel(entry))}</b><time>${formatTime(entry.timestamp)}</time></p>
<p>${toHtml(entry.content)}</p>
</article>`,
  )
  return renderSection(`Patrol Activity (${entries.length})`, cards.join(''))
}

export function activityLabel({ type, metadata }: ReportActivity): string {
  const action = ACTION_LABELS.get(metadata?.action)
  if (action) return action
  return type === 'SYSTEM' ? 'System Event' : type.replaceAll('_', ' ')
}

export function renderMedia(media: PageMedium[]): string {
  const tiles = media.map((item, i) => {
    // Those of one upload share their words.
    const isSame = i > 0 && media[i - 1]?.caption === item.caption
    return renderMedium(item, isSame ? '' : (item.caption ?? ''), `Photo ${i + 1}`)
  })
  const count = `(${media.length} ${media.length === 1 ? 'item' : 'items'})`
  return renderSection(`Evidence &amp; Documentation ${count}`, `<div class="media">${tiles.join('')}</div>`)
}

function renderMedium({ url, isVideo }: PageMedium, caption: string, name = caption): string {
  const shownCaption = caption ? `<figcaption>${toHtml(caption)}</figcaption>` : ''
  if (isVideo) {
    const link = /^https?:/i.test(url)
      ? `<a href="${toHtml(url)}" target="_blank" rel="noopener noreferrer">View Video</a>`
      : ''
    return `<figure class="video">${shownCaption}<span>▶</span><b>VIDEO</b>${link}</figure>`
  }
  const picture = /^data:image\//i.test(url)
    ? `<img src="${toHtml(url)}" alt="${toHtml(caption || name)}">`
    : '<div class="missing">Picture not available</div>'
  return `<figure>${picture}${shownCaption}</figure>`
}

/** The title is markup. */
export function renderSection(title: string, content: string): string {
  return `<section><h2>${title}</h2>${content}</section>`
}
