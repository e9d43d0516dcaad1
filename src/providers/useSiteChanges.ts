import { useEffect } from 'react'
import { createLogger } from '../config/logger'
import { watchTable } from '../services/backend/tableChanges'
import type { Site } from '../types/site'
import { useAuth } from './AuthProvider'

const logger = createLogger('DataContext')

/** Reads the organisation's sites again whenever anybody changes one. */
export function useSiteChanges(showSites: (sites: Site[]) => void): void {
  const { dbConnected, currentUser } = useAuth()
  const organizationId = dbConnected ? currentUser?.organizationId : undefined

  useEffect(() => {
    if (!organizationId) return
    let newestRead = 0

    async function readSites() {
      const read = ++newestRead
      logger.info('Site change detected via realtime, refreshing sites')
      try {
        const { fetchSites, invalidateSitesCache } = await import('../services/siteService')
        invalidateSitesCache(organizationId)
        const sites = await fetchSites(organizationId)
        if (read === newestRead) showSites(sites)
      } catch (error) {
        logger.error('Failed to refresh sites after realtime change:', error)
      }
    }

    const stopWatching = watchTable({
      channelName: `site-changes:${organizationId}`,
      table: 'sites',
      filter: `organization_id=eq.${organizationId}`,
      onChange: () => void readSites(),
      onStatus(status) {
        if (status === 'SUBSCRIBED') logger.debug('Sites realtime subscription active')
        else logger.debug('Sites realtime subscription unavailable:', status)
      },
    })
    return () => {
      newestRead++
      stopWatching()
    }
  }, [organizationId, showSites])
}
