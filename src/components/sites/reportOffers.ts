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

  // By two payrolls the hours there would be paid twice.
  const isPaid = reports.some((report) => isPayroll(report) && report.siteIds?.includes(site.id))
  const payers: string[] = []
  return reports
    .filter((report) => report.siteIds?.includes(site.id) === false && isTheirs(report))
    .sort((one, other) => findShare(other) - findShare(one))
    .filter((report) => {
      if (!isPayroll(report)) return true
      if (isPaid || report.recipients.some((payer) => payers.includes(payer))) return false
      payers.push(...report.recipients)
      return true
    })
}

function isPayroll({ reportType }: ScheduledReport): boolean {
  return reportType === 'payroll_report'
}
