import { type SetStateAction, useEffect, useRef } from 'react'
import { createLogger } from '../config/logger'
import { MAX_IDS_PER_REQUEST } from '../services/backend/backendAnswers'
import { watchTable } from '../services/backend/tableChanges'
import type { Site } from '../types/site'
import { useAuth } from './AuthProvider'

const logger = createLogger('DataContext')

interface SiteLists {
  sites: Site[]
  setSites: (change: SetStateAction<Site[]>) => void
  readAllSites: (organizationId: string) => Promise<Site[]>
  /** For a list that was read as a whole. */
  showChangedSites: (sites: Site[]) => void
}

/** Reads those of the organisation's sites again that anybody changes, after a break in the connection, too. */
export function useSiteChanges({ sites: listedSites, setSites, readAllSites, showChangedSites }: SiteLists): void {
  const { dbConnected, currentUser } = useAuth()
  const known = useRef(listedSites)
  useEffect(() => {
    known.current = listedSites
  })
  const organizationId = dbConnected ? currentUser?.organizationId : undefined

  useEffect(() => {
    if (!organizationId) return
    const changedIds = new Set<string>()
    let isListOutdated = false
    let isReading = false
    let isStopped = false

    async function readChanges() {
      logger.info('Site change detected via realtime, refreshing sites')
      const { fetchSitesById, findChangedSites, invalidateSitesCache } = await import('../services/siteService')
      while (!isStopped && (isListOutdated || changedIds.size > 0)) {
        if (isListOutdated) {
          isListOutdated = false
          // Phones lose the line many times a night, and a large agency has thousands of checkpoints.
          for (const id of await findChangedSites(organizationId as string, known.current)) changedIds.add(id)
          if (changedIds.size === 0) continue
        }
        // Renaming a client changes all of its sites.
        const isWhole = changedIds.size > MAX_IDS_PER_REQUEST
        const ids = [...changedIds]
        changedIds.clear()
        invalidateSitesCache(organizationId)
        const sites = await (isWhole ? readAllSites(organizationId as string) : fetchSitesById(ids))
        if (isStopped) return
        if (isWhole) showChangedSites(sites)
        else setSites((listed) => [...listed.filter((site) => !ids.includes(site.id)), ...sites].sort(compareNames))
      }
    }

    const stopWatching = watchTable<{ id: string }>({
      channelName: `site-changes:${organizationId}`,
      table: 'sites',
      filter: `organization_id=eq.${organizationId}`,
      onChange(change) {
        const row = change?.eventType === 'DELETE' ? change.old : change?.new
        if (row?.id) changedIds.add(row.id)
        else isListOutdated = true
        if (isReading) return
        isReading = true
        readChanges()
          .catch((error) => {
            logger.error('Failed to refresh sites after realtime change:', error)
            // Which changes were missed is forgotten: the next one reads them all.
            isListOutdated = true
          })
          .finally(() => {
            isReading = false
          })
      },
      onStatus(status) {
        if (status === 'SUBSCRIBED') logger.debug('Sites realtime subscription active')
        else logger.debug('Sites realtime subscription unavailable:', status)
      },
    })
    return () => {
      isStopped = true
      stopWatching()
    }
  }, [organizationId, setSites, readAllSites, showChangedSites])
}

const compareNames = (one: Site, other: Site) => one.name.localeCompare(other.name)
