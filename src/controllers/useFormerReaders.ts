import { createLogger } from '../config/logger'
import { useToast } from '../providers/ToastProvider'
import { isBackendConfigured } from '../services/backendClient'
import { fetchScheduledReports } from '../services/scheduledReportService'
import { askForRecipients } from '../utils/reportOffers'

const logger = createLogger('EmailReports')

/** For whoever changes somebody's address: names the e-mail reports that still go to the old one, which others may read. */
export function useFormerReaders() {
  const { addToast } = useToast()
  return async (former: string[]): Promise<void> => {
    if (former.length === 0 || !isBackendConfigured()) return
    try {
      const reports = await fetchScheduledReports()
      const isKept = (address: string) => reports.some(({ recipients }) => isAmong(address, recipients))
      const readers = former.filter(isKept)
      if (readers.length === 0) return
      const kept = reports.filter(({ recipients }) => readers.some((address) => isAmong(address, recipients)))
      const message = `Still addressed to ${readers.join(', ')}: ${askForRecipients(kept)}`
      addToast({ type: 'warning', title: 'Old Address in Email Reports', message, duration: 0 })
    } catch (error) {
      logger.warn('The reports to a former address could not be read:', error)
    }
  }
}

const isAmong = (address: string, recipients: string[]) =>
  recipients.some((recipient) => recipient.toLowerCase() === address.toLowerCase())
