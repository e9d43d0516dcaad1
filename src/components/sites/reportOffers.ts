import type { Client } from '../../types/client'
import type { ScheduledReport } from '../../types/scheduledReport'
import type { Site } from '../../types/site'
import { findForeignSites, splitAddresses } from '../../utils/clientContacts'
import { isSameClient } from '../../utils/clientOfSite'

type Place = Pick<Site, 'id' | 'name' | 'clientName'>

interface Agency {
  sites: Place[]
  clients: Client[]
  /** The addresses of the agency's own people. */
  members: string[]
}

/** Reports of chosen sites that leave out one which has just come to its client, though they are for that client. */
export function findReportsWithout(
  site: Place,
  reports: ScheduledReport[],
  { sites, clients, members }: Agency,
): ScheduledReport[] {
  const record = clients.find(({ name }) => name === site.clientName)
  const client = { client_id: record?.id ?? null, client_name: site.clientName }
  const addresses = splitAddresses(record?.contactEmail)
  const isOther = (id: string) => sites.some((one) => one.id === id && one.clientName === site.clientName)
  const isForOthers = (recipients: string[]) =>
    findForeignSites({ recipients, siteIds: null }, clients, [site]).length > 0
  const isReadByThemAlone = (recipients: string[]) =>
    recipients.some((address) => addresses.includes(address)) &&
    recipients.every((address) => addresses.includes(address) || members.includes(address))
  // Whoever moves may have no other site left, and a new company the people of the former one.
  const isTheirs = ({ siteIds, leftSites, recipients }: ScheduledReport) =>
    siteIds?.some(isOther) ||
    (leftSites.some((left) => isSameClient(left, client)) && !isForOthers(recipients)) ||
    isReadByThemAlone(recipients.map((address) => address.toLowerCase()))
  const findShare = ({ siteIds }: ScheduledReport) => (siteIds ?? []).filter(isOther).length / (siteIds?.length || 1)

  // By two payrolls the hours there would be paid twice. A monthly one may sum up the weekly ones.
  const isPaid = reports.some((report) => isPayroll(report) && report.siteIds?.includes(site.id))
  const payrolls: ScheduledReport[] = []
  return reports
    .filter((report) => report.siteIds?.includes(site.id) === false && isTheirs(report))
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

/** Whether the agency pays by reports of chosen sites, and none has this one. */
export function isUnpaid({ id }: Place, reports: ScheduledReport[]): boolean {
  const payrolls = reports.filter((report) => isPayroll(report) && report.isActive)
  return payrolls.length > 0 && payrolls.every(({ siteIds }) => siteIds?.includes(id) === false)
}

function isPayroll({ reportType }: ScheduledReport): boolean {
  return reportType === 'payroll_report'
}
