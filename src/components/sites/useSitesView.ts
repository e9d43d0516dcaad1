import { useState } from 'react'
import { createLogger } from '../../config/logger'
import { useAction } from '../../controllers/useAction'
import { useFormerReaders } from '../../controllers/useFormerReaders'
import { useData } from '../../providers/DataProvider'
import { useToast } from '../../providers/ToastProvider'
import { createPerUser } from '../../services/backend/perUser'
import { isBackendConfigured } from '../../services/backendClient'
import { invalidateClientsCache } from '../../services/clientService'
import { addSiteToScheduledReport, fetchScheduledReports } from '../../services/scheduledReportService'
import { deleteSite } from '../../services/sites/siteEditing'
import type { Client } from '../../types/client'
import type { ScheduledReport } from '../../types/scheduledReport'
import { type Checkpoint, CheckpointType, type ListedSite, type Site } from '../../types/site'
import type { User } from '../../types/user'
import { splitAddresses } from '../../utils/clientContacts'
import { putById } from '../../utils/putById'
import {
  askForRecipients,
  findPayrollsWithout,
  findReportsToNarrow,
  findReportsWithout,
  isAboutAllOthers,
  listReportNames,
} from '../../utils/reportOffers'
import { buildScanLink, drawQrCode } from './checkpoints/checkpointCode'
import type { SiteFormTab } from './form/siteFormTabs'
import { useClients } from './useClients'
import { useOpenedSite } from './useOpenedSite'
import { useSiteList } from './useSiteList'
import { useSitesNavigation } from './useSitesNavigation'

const logger = createLogger('SitesView')

const CODE_WIDTH_PX = 512

/** The dialog that is open. A form without a record makes a new one. */
type SitesDialog =
  | { kind: 'site-form'; site?: Site; tab?: SiteFormTab }
  | { kind: 'client-form'; client?: Client }
  | { kind: 'delete-site'; site: ListedSite }
  | { kind: 'delete-client'; client: Client }
  | { kind: 'checkpoint'; checkpoint: Checkpoint; image: string | null }
  | ReportOffer

interface ReportOffer {
  kind: 'schedules'
  site: Site
  schedules: ScheduledReport[]
  /** The ids of those that are chosen at first. */
  likely: string[]
}

/** They wait until no other dialog is open, and for whoever is called away to come back. */
const getOffers = createPerUser(() => ({ waiting: [] as ReportOffer[] }))

export interface SitesViewProps {
  sites: ListedSite[]
  /** Takes a change of the list as it is by then: saves finish in any order. */
  onUpdateSites: (change: (sites: ListedSite[]) => ListedSite[]) => void
  user: User
  /** Null until it is known. */
  organizationName: string | null
}

export function useSitesView({ sites, onUpdateSites, user }: SitesViewProps) {
  const toast = useToast()
  const reviewReaders = useFormerReaders()
  const { users } = useData()
  const navigation = useSitesNavigation()
  const clients = useClients(user)
  const siteList = useSiteList(sites, user)
  const [clientSearch, setClientSearch] = useState('')
  const [dialog, setDialog] = useState<SitesDialog | null>(null)
  const [offers, showOffers] = useState(() => getOffers().waiting)
  const selectedSite = sites.find(({ id }) => id === navigation.selectedSiteId)
  const openedSite = useOpenedSite(selectedSite)
  const selectedClient = clients.list.find(({ id }) => id === navigation.selectedClientId)

  const viewCheckpoint = useAction(
    async (checkpoint: Checkpoint) => {
      const hasCode = !checkpoint.type || checkpoint.type === CheckpointType.QR
      const image = hasCode ? drawQrCode(buildScanLink(checkpoint, selectedSite?.id), CODE_WIDTH_PX) : null
      setDialog({ kind: 'checkpoint', checkpoint, image })
    },
    { title: 'Error', message: 'Failed to open checkpoint view.' },
  )

  function changeOffers(change: (waiting: ReportOffer[]) => ReportOffer[]): void {
    const offered = getOffers()
    offered.waiting = change(offered.waiting)
    showOffers(offered.waiting)
  }

  async function reviewSchedules(review: (all: ScheduledReport[]) => void): Promise<void> {
    if (!isBackendConfigured()) return
    try {
      review(await fetchScheduledReports())
    } catch (error) {
      logger.warn('The scheduled reports of a client could not be read:', error)
    }
  }

  /** A client who is told of all other sites would read nothing of the one that has just come to them. */
  function reviewSites(site: Site, all: ScheduledReport[]): void {
    const members = users.map(({ email }) => email?.toLowerCase() ?? '')
    const schedules = findReportsWithout(site, all, sites, clients.list, members)
    const likely = schedules.filter((schedule) => isAboutAllOthers(site, schedule, sites)).map(({ id }) => id)
    changeOffers((waiting) => [
      ...waiting.filter((offer) => offer.site.id !== site.id),
      ...(schedules.length > 0 ? [{ kind: 'schedules' as const, site, schedules, likely }] : []),
    ])
    const payrolls = findPayrollsWithout(site, all, sites)
    if (payrolls.length > 0 && !schedules.some(({ reportType }) => reportType === 'payroll_report')) {
      const message = `The hours at ${site.name} are missing in ${listReportNames(payrolls)}. Add it where they are paid, under Settings, Email Reports.`
      toast.addToast({ type: 'warning', title: 'Not in the Payroll Reports', message, duration: 0 })
    }
    const wide = findReportsToNarrow(site, all, sites, members)
    if (wide.length > 0) {
      const readers = [...new Set(wide.flatMap(({ recipients }) => recipients))].join(', ')
      const message = `${listReportNames(wide)} for ${readers}: about all clients, now also ${site.clientName}. Choose the sites under Settings, Email Reports.`
      toast.addToast({ type: 'warning', title: 'Reports About All Clients', message, duration: 0 })
    }
    const stopped = all.filter(({ siteIds, stopReason }) => stopReason && siteIds?.includes(site.id))
    if (stopped.length > 0) toast.warning('Email Reports Stopped', askForRecipients(stopped))
  }

  return {
    navigation,
    clients,
    siteList,
    clientSearch,
    setClientSearch,
    selectedSite,
    openedSite,
    selectedClient,
    dialog: dialog ?? offers[0],
    openDialog(next: SitesDialog) {
      // The form of a site offers the clients, and a colleague may have changed them since this page was opened.
      if (next.kind === 'site-form') invalidateClientsCache(user.organizationId)
      if (next.kind === 'site-form' || clients.load.status === 'failed') void clients.load.reload()
      setDialog(next)
    },
    closeDialog: () => (dialog ? setDialog(null) : changeOffers((waiting) => waiting.slice(1))),
    viewCheckpoint: viewCheckpoint.run,

    openClientByName(name: string) {
      const client = clients.list.find((listed) => listed.name === name)
      if (client) return navigation.selectClient(client.id)
      toast.warning('Client Not Found', 'This site references a client name that is not in the managed client list.')
    },

    /** A new site is shown right after its first save. */
    takeSavedSite(site: Site, before: Site | undefined) {
      onUpdateSites((listed) => putById(listed, site))
      openedSite.updateData((opened) => (opened?.id === site.id ? site : opened))
      if (!before) navigation.selectSite(site.id)
      if (site.clientName !== before?.clientName) void reviewSchedules((all) => reviewSites(site, all))
    },

    addToSchedules: (site: Site, schedules: ScheduledReport[]) =>
      Promise.all(schedules.map(({ id }) => addSiteToScheduledReport(id, site.id))),

    async saveClient(client: Client, original?: Client): Promise<Client> {
      const saved = await clients.save(client, original)
      if (original && original.name !== saved.name) {
        // The backend has renamed them already.
        onUpdateSites((listed) =>
          listed.map((site) => (site.clientName === original.name ? { ...site, clientName: saved.name } : site)),
        )
      }
      if (original) toast.success('Client Updated', `${saved.name} has been updated.`)
      else toast.success('Client Added', `${saved.name} has been added.`)
      const addresses = splitAddresses(saved.contactEmail)
      const former = splitAddresses(original?.contactEmail).filter((address) => !addresses.includes(address))
      void reviewReaders(former)
      return saved
    },

    async removeClient(client: Client) {
      await clients.remove(client)
      if (client.id === selectedClient?.id) {
        navigation.replaceSelection({ selectedClientId: clients.list.find(({ id }) => id !== client.id)?.id })
      }
      toast.success('Client Deleted', `${client.name} has been removed.`)
    },

    async removeSite({ id }: ListedSite) {
      if (isBackendConfigured()) await deleteSite(id, user.id)
      onUpdateSites((listed) => listed.filter((site) => site.id !== id))
      if (id === selectedSite?.id) navigation.replaceSelection({})
    },
  }
}
