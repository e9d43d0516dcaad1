import type { Agency } from '../../types/agency'
import type { SiteDayBreakdown, SiteFieldEvent, SiteReportSummary } from '../../types/siteReport'
import { countOf } from '../countOf'
import { toHtml } from '../escapeHtml'
import { groupBy } from '../groupBy'
import { COUNTED_ONCE, formatScore, tellRated } from './compliance'
import { fieldEventKind, fieldEventLabel, fieldEventPlace, type SiteReportEvidenceItem } from './fieldEvents'
import { PENDING_FILES } from './incidentMedia'
import {
  formatReportDate,
  formatReportDateTime,
  formatReportDay,
  formatReportSpan,
  formatReportTime,
  formatTimeUnder,
  toLocalDateKey,
} from './reportDateTime'
import { renderReportPage } from './reportPage'
import { describeCorrection } from './reportState'
import { formatGap } from './shiftCoverage'
import { SITE_REPORT_STYLES } from './siteReportStyles'

export interface SiteReportHtmlInput {
  summary: SiteReportSummary
  /** The site's zone, for every time shown. */
  timeZone?: string
  organizationName: string
  /** For the head: logo, as a data address, and phone number. */
  agency?: Agency | null
  /** Whether to tell when nobody was on site. */
  hasGapWarnings: boolean
  evidence: SiteReportEvidenceItem[]
  /** When (ms) the links to photos and videos end. */
  linksEndAt?: number
}

const SHORT_DAY = { month: 'short', day: 'numeric', year: 'numeric' } as const
/** What the app itself notes; what officers write down is evidence, and stays whole. */
const MAX_EVENT_TEXT = 140
/** Days with more entries tell their scans by checkpoint. */
const MAX_SINGLE_ROWS = 20

/** "Mar 1, 2026"; the range's bounds are days, whatever the site's clock showed at their first moment. */
export function formatPeriodDay(date: Date): string {
  return formatReportDate(toLocalDateKey(date), SHORT_DAY)
}

/** The site report as a page to print, save and send. */
export function renderSiteReportHtml(input: SiteReportHtmlInput, logoUrl: string): string {
  const { summary, organizationName, timeZone, evidence } = input
  const [start, end] = [formatPeriodDay(summary.startDate), formatPeriodDay(summary.endDate)]
  const now = Date.now()
  const longDay = formatReportDate(now, { year: 'numeric', month: 'long', day: 'numeric' }, timeZone)
  const head = {
    title: `Site Report — ${toHtml(summary.siteName)} — ${toHtml(start)} to ${toHtml(end)}`,
    styles: SITE_REPORT_STYLES,
    // Pictures that found no room in the file are links.
    pictures: 'data: blob: https: http:',
  }
  return renderReportPage(head, [
    renderHeader(input, logoUrl),
    `<p class="period"><span>Report Period</span><b>${toHtml(start)} — ${toHtml(end)}</b><span>Generated ${toHtml(longDay)}</span></p>`,
    renderFigures(input),
    renderOfficers(summary),
    renderCoverage(input),
    renderWarnings(summary.incompleteShiftWarnings),
    `<section><h2>Daily Breakdown (${countOf(summary.dailyBreakdown.length, 'day')})</h2>${summary.dailyBreakdown.map((day) => renderDay(day, input)).join('')}</section>`,
    evidence.length > 0 ? renderEvidence(input) : '',
    `<footer><span><b>Tarvoxen Quarn</b> — ${toHtml(organizationName)} — Generated ${toHtml(formatReportDateTime(now, undefined, timeZone))}</span><span>Confidential · Security Record</span></footer>`,
  ])
}

function renderHeader({ summary, organizationName, agency }: SiteReportHtmlInput, productLogo: string): string {
  const logo = /^data:image\//i.test(agency?.logoUrl ?? '')
    ? `<img src="${toHtml(agency?.logoUrl)}" height="44" alt="">`
    : ''
  return `<header>${logo}
<div><p class="agency">${toHtml(organizationName)}</p>${renderOptional('p', agency?.phone)}</div>
<p class="brand"><img src="${toHtml(productLogo)}" width="22" height="22" alt="Tarvoxen Quarn logo">Tarvoxen Quarn</p>
</header>
<div class="title"><h1>Site Patrol Report</h1>
<div class="site"><b>${toHtml(summary.siteName)}</b>${renderOptional('p', summary.siteAddress)}${summary.clientName ? `<span class="tag">Client: ${toHtml(summary.clientName)}</span>` : ''}</div></div>`
}

function renderFigures({ summary }: SiteReportHtmlInput): string {
  const { totalShifts, totalHours, averageComplianceScore: compliance, totalIncidents, totalAlerts } = summary
  const rows: [label: string, value: string | number, look?: string][][] = [
    [
      ['Total Shifts', totalShifts],
      ['Total Hours', totalHours],
      ['Avg Compliance', formatScore(compliance), complianceClass(compliance)],
      ['Incidents', totalIncidents, totalIncidents > 0 ? 'low' : 'high'],
    ],
  ]
  if (summary.fieldEvents.length > 0) {
    rows.push([
      ['Checkpoint Scans', summary.totalScans],
      ['Observations', summary.totalObservations],
      ['Photos Captured', summary.totalImages],
      // Only older timelines have them; what the office was alerted of since stands among the incidents.
      ...(totalAlerts > 0 ? [['Alerts', totalAlerts, 'mid'] as [string, number, string]] : []),
    ])
  }
  const renderCell = ([label, value, look = '']: [string, string | number, string?]) =>
    `<div><dt>${label}</dt><dd class="${look}">${toHtml(value)}</dd></div>`
  return rows.map((cells) => `<dl class="figures">${cells.map(renderCell).join('')}</dl>`).join('')
}

function renderOfficers(summary: SiteReportSummary): string {
  const { officersWorked, officerFieldEventSummaries, fieldEvents } = summary
  const hasEvents = fieldEvents.length > 0
  const headings = ['Officer', 'Shifts', 'Hours', 'Compliance']
  if (hasEvents) headings.push('Scans', 'Incidents', 'Obs', 'Total Events')
  const renderCounts = (scans = 0, incidents = 0, observations = 0, total = 0) =>
    hasEvents
      ? `<td>${scans}</td><td class="${incidents > 0 ? 'low' : 'quiet'}">${incidents}</td><td>${observations}</td><td><b>${total}</b></td>`
      : ''
  const rows = officersWorked.map(({ id, name, shifts, hours, rated, avgCompliance }) => {
    const own = officerFieldEventSummaries.find(({ guardId }) => guardId === id)
    const counts = renderCounts(own?.scans, own?.incidents, own?.observations, own?.totalEvents)
    return `<tr><td><b>${toHtml(name)}</b></td><td>${shifts}</td><td>${hours}h</td><td>${shifts > 0 ? renderCompliance(avgCompliance) : 'On patrol'} ${tellRated(rated, shifts)}</td>${counts}</tr>`
  })
  const total = `<tr class="total"><td>TOTAL (${countOf(officersWorked.length, 'officer')})</td><td>${summary.totalShifts}</td><td>${summary.totalHours}h</td><td>${renderCompliance(summary.averageComplianceScore)}</td>${renderCounts(summary.totalScans, summary.totalIncidents, summary.totalObservations, fieldEvents.length)}</tr>`
  return `<section><h2>Officers Summary</h2><div class="scroll"><table>
<thead><tr>${headings.map((heading) => `<th>${heading}</th>`).join('')}</tr></thead>
<tbody>${rows.join('')}${total}</tbody>
</table></div>${summary.averageComplianceScore === null ? '' : `<p class="quiet">${COUNTED_ONCE}</p>`}</section>`
}

function renderCoverage({ summary, hasGapWarnings, timeZone }: SiteReportHtmlInput): string {
  const { hasOverlaps, hasGaps, overlappingShifts, coverageGaps, totalGapMinutes } = summary.coverageAnalysis
  const areGapsShown = hasGapWarnings && hasGaps
  if (!hasOverlaps && !areGapsShown) return ''
  const formatSpan = (start: number, end: number) => toHtml(formatReportSpan(start, end, timeZone))
  const overlaps = overlappingShifts.map(
    ({ guardName1, guardName2, overlapStart, overlapEnd, overlapMinutes }) =>
      `<li><b>${toHtml(guardName1)}</b> and <b>${toHtml(guardName2)}</b> overlapped for <b>${overlapMinutes}</b> min (${formatSpan(overlapStart, overlapEnd)})</li>`,
  )
  const gaps = coverageGaps.map(
    ({ precedingGuardName, followingGuardName, gapMinutes, gapStart, gapEnd }) =>
      `<li><b>${toHtml(precedingGuardName)}</b> → <b>${toHtml(followingGuardName)}</b>: <b class="mid">${formatGap(gapMinutes, ' min')}</b> gap (${formatSpan(gapStart, gapEnd)})</li>`,
  )
  return `<section><h2>Coverage Analysis</h2>
${areGapsShown ? `<div class="card amber"><h3>Coverage Gaps (${gaps.length}) — ${formatGap(totalGapMinutes, ' min')} uncovered</h3><ul>${gaps.join('')}</ul></div>` : ''}
${hasOverlaps ? `<div class="card cyan"><h3>Overlapping Shifts (${overlaps.length})</h3><ul>${overlaps.join('')}</ul></div>` : ''}
</section>`
}

function renderWarnings(warnings: string[]): string {
  if (warnings.length === 0) return ''
  const lines = warnings.map((warning) => `<li><b class="mid">!</b> ${toHtml(warning)}</li>`)
  return `<section><h2>Warnings</h2><div class="card amber"><ul>${lines.join('')}</ul></div></section>`
}

function renderDay(day: SiteDayBreakdown, { summary, hasGapWarnings, timeZone }: SiteReportHtmlInput): string {
  const { date, shifts, hours, officers, shiftTimeline, fieldEvents, gapMinutes } = day
  // A bare day is read as noon here, which may be another day in the site's zone.
  const heading = formatReportDate(date, { weekday: 'long', ...SHORT_DAY })
  const shownDay = formatReportDay(date)
  const formatTime = (time: number | null) => (time ? toHtml(formatTimeUnder(shownDay, time, timeZone)) : '?')
  const tags = [
    shifts > 0 && `<span class="tag">${countOf(shifts, 'shift')} · ${hours}h</span>`,
    fieldEvents.length > 0 && `<span class="tag">${countOf(fieldEvents.length, 'event')}</span>`,
    day.hasOverlap && '<span class="tag cyan">Overlap</span>',
    hasGapWarnings && day.hasGap && `<span class="tag amber">${formatGap(gapMinutes, 'm')} gap</span>`,
  ]
  const lines = shiftTimeline.map(
    ({ reportId, guardName, startTime, endTime, durationHours, roundsRemark, hasHandoff, handoffTo }) => {
      const correction = describeCorrection(summary.reports.find(({ id }) => id === reportId) ?? {}, timeZone)
      const details = [
        `${formatTime(startTime)} – ${formatTime(endTime)}`,
        `${durationHours}h`,
        hasHandoff && `→ ${toHtml(handoffTo || 'handoff')}`,
        toHtml(correction),
        toHtml(roundsRemark),
      ]
      return `<p class="shift"><b>${toHtml(guardName)}</b>${details
        .filter(Boolean)
        .map((detail) => `<span>${detail}</span>`)
        .join('')}</p>`
    },
  )
  const isLong = fieldEvents.length > MAX_SINGLE_ROWS
  // A scan whose place was not proved says so in a row of its own.
  const scans = fieldEvents.filter(
    ({ content, metadata }) => isLong && content === `Verified Checkpoint: ${metadata?.checkpointName}`,
  )
  const others = fieldEvents.filter((event) => !scans.includes(event))
  return `<article class="day">
<h3>${toHtml(heading)}${tags.filter(Boolean).join('')}</h3>
<p class="officers"><b>Officers:</b> ${toHtml(officers.join(', '))}</p>
${lines.join('')}
${fieldEvents.length > 0 ? `<h4>Field Events (${fieldEvents.length})</h4>` : ''}
${others.length > 0 ? `<table class="events"><tbody>${others.map((event) => renderEvent(event, formatTime)).join('')}</tbody></table>` : ''}
${scans.length > 0 ? renderScans(scans, formatTime) : ''}
</article>`
}

/** Hundreds of scans a day: by officer, each checkpoint with the times of its visits. */
function renderScans(scans: SiteFieldEvent[], formatTime: (time: number) => string): string {
  const officers = [...groupBy(scans, ({ guardId }) => guardId).values()].map((own) => {
    const rows = [...groupBy(own, ({ metadata }) => metadata?.checkpointName)].map(([checkpoint, visits], index) => {
      const times = visits.map(({ timestamp }) => `<span>${formatTime(timestamp)}</span>`)
      return `<tr><td>${index === 0 ? `<b>${toHtml(own[0]?.guardName)}</b>` : ''}</td><td>${toHtml(checkpoint)}</td><td>${visits.length}</td><td>${times.join(' ')}</td></tr>`
    })
    return `<tbody>${rows.join('')}</tbody>`
  })
  return `<table class="scans"><thead><tr><th>Officer</th><th>Checkpoint</th><th>Scans</th><th>Times</th></tr></thead>${officers.join('')}</table>`
}

const SEVERITY_CLASSES = new Map<unknown, string>([
  ['CRITICAL', 'low'],
  ['HIGH', 'orange'],
  ['MEDIUM', 'mid'],
])

function renderEvent(event: SiteFieldEvent, formatTime: (time: number) => string): string {
  const { timestamp, guardName, content, metadata } = event
  const kind = fieldEventKind(event)
  const isByApp = ['SCAN', 'SYSTEM'].includes(event.type) && !metadata?.isManualCheckIn
  const isLong = isByApp && content.length > MAX_EVENT_TEXT
  const text = isLong ? `${content.slice(0, MAX_EVENT_TEXT)}...` : content
  const place = fieldEventPlace(event)
  const checkpoint = place ? ` @ ${toHtml(place)}` : ''
  const review = metadata?.reviewed === true ? ', reviewed' : ''
  const severity = metadata?.severity
    ? ` <b class="${SEVERITY_CLASSES.get(metadata.severity) ?? 'quiet'}">[${toHtml(metadata.severity)}]</b>${review}`
    : ''
  const action = metadata?.actionTaken ? `<br>Action taken: ${toHtml(metadata.actionTaken)}` : ''
  const pending = metadata?.isUploadPending ? ` <b class="mid">${toHtml(PENDING_FILES)}</b>` : ''
  return `<tr class="${kind}"><td>${formatTime(timestamp)}</td><td><span class="badge ${kind}">${toHtml(fieldEventLabel(event))}</span></td><td><b>${toHtml(guardName)}</b> ${toHtml(text)}${checkpoint}${severity}${action}${pending}</td></tr>`
}

function renderEvidence({ evidence, timeZone, linksEndAt }: SiteReportHtmlInput): string {
  const isLink = (url: string) => /^https?:/i.test(url)
  const cards = evidence.map(({ event, media }, i) => {
    const isSameUpload = evidence[i - 1]?.event === event && evidence[i - 1]?.media.caption === media.caption
    const caption = media.caption || event.content || `${event.type} captured by ${event.guardName}`
    const day = formatReportDate(event.timestamp, SHORT_DAY, timeZone)
    const meta = `${event.guardName} • ${day} ${formatReportTime(event.timestamp, undefined, timeZone)}`
    const picture = media.isVideo
      ? `<div class="video">${media.thumbnail ? renderPicture(media.thumbnail, caption) : '<span>VIDEO</span>'}<i>▶</i></div>`
      : media.url
        ? renderPicture(media.url, caption)
        : '<div class="video"><span>Picture not available</span></div>'
    const link = isLink(media.url) ? renderLink(media.url, media.isVideo ? 'Open Video' : 'Open Photo') : ''
    return `<figure>${picture}<figcaption>${isSameUpload ? '' : `<b>${toHtml(caption)}</b>`}<span>${toHtml(meta)}</span>${link}</figcaption></figure>`
  })
  const lastDay = linksEndAt && formatReportDate(linksEndAt, SHORT_DAY, timeZone)
  const notice =
    lastDay && evidence.some(({ media }) => isLink(media.url))
      ? `<p><b class="mid">The links to photos and videos end on ${toHtml(lastDay)}.</b> Save those that you want to keep before.</p>`
      : ''
  return `<section><h2>Evidence &amp; Documentation (${evidence.length})</h2>${notice}<div class="evidence">${cards.join('')}</div></section>`
}

function renderPicture(url: string, caption: string): string {
  return `<img src="${toHtml(url)}" alt="${toHtml(caption)}">`
}

function renderLink(url: string, label: string): string {
  return `<a href="${toHtml(url)}" target="_blank" rel="noopener noreferrer">${label}</a>`
}

function complianceClass(score: number | null): string {
  if (score === null) return ''
  if (score >= 90) return 'high'
  return score >= 70 ? 'mid' : 'low'
}

function renderCompliance(score: number | null): string {
  return `<span class="score ${complianceClass(score)}">${formatScore(score)}</span>`
}

function renderOptional(tag: string, text: string | null | undefined): string {
  return text ? `<${tag}>${toHtml(text)}</${tag}>` : ''
}
