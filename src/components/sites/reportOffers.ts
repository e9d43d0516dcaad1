import type { Client } from '../../types/client'
import type { ScheduledReport } from '../../types/scheduledReport'
import type { Site } from '../../types/site'
import { findForeignSites, splitAddresses } from '../../utils/clientContacts'
import { isSameClient } from '../../utils/clientOfSite'

type Place = Pick<Site, 'id' | 'name' | 'clientName'>

/** Reports of chosen sites that leave out one which has just come to its client, though they are for that client. */
export function findReportsWithout(
  site: Place,
  reports: ScheduledReport[],
  sites: Place[],
  clients: Client[],
): ScheduledReport[] {
  const record = clients.find(({ name }) => name === site.clientName)
  const client = { client_id: record?.id ?? null, client_name: site.clientName }
  const addresses = splitAddresses(record?.contactEmail)
  const isOther = (id: string) => sites.some((one) => one.id === id && one.clientName === site.clientName)
  const isForOthers = (recipients: string[]) =>
    findForeignSites({ recipients, siteIds: null }, clients, [site]).length > 0
  // Whoever moves may have no other site left, and a new company the people of the former one.
  const isTheirs = ({ siteIds, leftSites, recipients }: ScheduledReport) =>
    siteIds?.some(isOther) ||
    (!isForOthers(recipients) &&
      (leftSites.some((left) => isSameClient(left, client)) ||
        recipients.some((address) => addresses.includes(address.toLowerCase()))))
  const findShare = ({ siteIds }: ScheduledReport) => (siteIds ?? []).filter(isOther).length / (siteIds?.length || 1)

  // Whoever pays by two payrolls would pay the hours there twice.
  const payrolls = reports.filter((report) => isPayroll(report) && report.siteIds?.includes(site.id))
  return reports
    .filter((report) => report.siteIds?.includes(site.id) === false && isTheirs(report))
    .sort((one, other) => findShare(other) - findShare(one))
    .filter((report) => {
      if (!isPayroll(report)) return true
      const isPaid = payrolls.some(({ recipients }) => recipients.some((reader) => report.recipients.includes(reader)))
      if (!isPaid) payrolls.push(report)
      return !isPaid
    })
}

function isPayroll({ reportType }: ScheduledReport): boolean {
  return reportType === 'payroll_report'
}
