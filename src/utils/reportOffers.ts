import type { Client } from '../types/client'
import type { ScheduledReport } from '../types/scheduledReport'
import type { Site } from '../types/site'
import { findForeignSites } from './clientContacts'
import { isSameClient } from './clientOfSite'

type Place = Pick<Site, 'id' | 'name' | 'clientName'>

/**
 * Reports of chosen sites that leave out one which has just come to its client, though they are for that client, or tell the
 * agency's own people of all others.
 */
export function findReportsWithout(
  site: Place,
  reports: ScheduledReport[],
  sites: Place[],
  clients: Client[],
  members: string[] = [],
): ScheduledReport[] {
  const client_id = clients.find(({ name }) => name === site.clientName)?.id ?? null
  const client = { client_id, client_name: site.clientName }
  const isOther = (id: string) => sites.some((one) => one.id === id && one.clientName === site.clientName)
  const isForOthers = (recipients: string[]) =>
    findForeignSites({ recipients, siteIds: null }, clients, [site]).length > 0
  const others = sites.filter(({ id }) => id !== site.id)
  const isOverview = ({ siteIds, recipients, ...report }: ScheduledReport) =>
    !isPayroll(report) &&
    recipients.length > 0 &&
    recipients.every((recipient) => members.includes(recipient.toLowerCase())) &&
    new Set(others.map(({ clientName }) => clientName)).size > 1 &&
    others.every(({ id }) => siteIds?.includes(id))
  // Whoever moves may have no other site left.
  const isTheirs = ({ siteIds, leftSites, recipients }: ScheduledReport) =>
    siteIds?.some(isOther) || (leftSites.some((left) => isSameClient(left, client)) && !isForOthers(recipients))
  const findShare = ({ siteIds }: ScheduledReport) => (siteIds ?? []).filter(isOther).length / (siteIds?.length || 1)

  // By two payrolls the hours there would be paid twice. A monthly one may sum up the weekly ones.
  const isPaid = reports.some((report) => isPayroll(report) && report.siteIds?.includes(site.id))
  const payrolls: ScheduledReport[] = []
  return reports
    .filter((report) => report.siteIds?.includes(site.id) === false && (isTheirs(report) || isOverview(report)))
    .sort((one, other) => findShare(other) - findShare(one))
    .filter((report) => {
      if (!isPayroll(report)) return true
      const isSame = ({ frequency, recipients }: ScheduledReport) =>
        frequency === report.frequency && recipients.some((payer) => report.recipients.includes(payer))
      if (isPaid || payrolls.some(isSame)) return false
      payrolls.push(report)
      return true
    })
}

/** Whether somebody reads of all other sites of its client. Who reads of some may have nothing to do with the rest. */
export function isAboutAllOthers(site: Place, { siteIds, recipients }: ScheduledReport, sites: Place[]): boolean {
  const others = sites.filter(({ id, clientName }) => id !== site.id && clientName === site.clientName)
  return recipients.length > 0 && others.every(({ id }) => siteIds?.includes(id))
}

/** Reports of all sites that somebody outside the agency reads, when a client gets the first site. */
export function findReportsToNarrow(site: Place, reports: ScheduledReport[], sites: Place[], members: string[]) {
  const isFirst = sites.every(({ id, clientName }) => id === site.id || clientName !== site.clientName)
  return reports.filter(
    (report) =>
      isFirst &&
      !report.siteIds &&
      !isPayroll(report) &&
      report.recipients.some((recipient) => !members.includes(recipient.toLowerCase())),
  )
}

/**
 * Payrolls of chosen sites while none has this one. Where one tells of all sites, only if these together had all others,
 * for somebody else, unless that can be the one client of these.
 */
export function findPayrollsWithout(site: Place, reports: ScheduledReport[], sites: Place[]): ScheduledReport[] {
  const payrolls = reports.filter((report) => isPayroll(report) && report.isActive)
  const whole = payrolls.filter(({ siteIds }) => !siteIds)
  const chosen = payrolls.filter(({ siteIds }) => siteIds)
  if (chosen.some(({ siteIds }) => siteIds?.includes(site.id))) return []
  if (whole.length === 0) return chosen
  const others = sites.filter(({ id }) => id !== site.id)
  const clients = new Set(others.map(({ clientName }) => clientName))
  if (clients.size === 1 && !clients.has(site.clientName)) return []
  const readers = whole.flatMap(({ recipients }) => recipients)
  const payers = chosen.filter(({ recipients }) => recipients.some((reader) => !readers.includes(reader)))
  return others.every(({ id }) => payers.some(({ siteIds }) => siteIds?.includes(id))) ? payers : []
}

/** The sites that somebody who pays does not read of, and the payrolls that leave them out. */
export function findUnpaidSites<Listed extends Place>(reports: ScheduledReport[], sites: Listed[]) {
  const found = sites.map((site) => ({ site, payrolls: findPayrollsWithout(site, reports, sites) }))
  return found.filter(({ payrolls }) => payrolls.length > 0)
}

/** The sites that several payrolls of chosen sites have. A monthly one may sum up the weekly ones. */
export function findSitesPaidTwice<Listed extends Place>(reports: ScheduledReport[], sites: Listed[]) {
  const found = sites.map((site) => {
    const all = reports.filter((report) => isPayroll(report) && report.isActive && report.siteIds?.includes(site.id))
    const isShared = (report: ScheduledReport) =>
      all.some((other) => other !== report && other.frequency === report.frequency)
    return { site, payrolls: all.filter(isShared) }
  })
  return found.filter(({ payrolls }) => payrolls.length > 0)
}

export function listReportNames(reports: ScheduledReport[]): string {
  return reports.map(({ name }) => `“${name}”`).join(', ')
}

function isPayroll({ reportType }: Pick<ScheduledReport, 'reportType'>): boolean {
  return reportType === 'payroll_report'
}

export function askForRecipients(schedules: ScheduledReport[]): string {
  return `${listReportNames(schedules)}. Choose who gets them now, under Settings, Email Reports.`
}
