/*
 * Holds the state behind the audit view and wraps the service calls that change it. Loading,
 * opening, starting, removing and resolving all pass through attempt, which turns an exception
 * into a log entry, an error text and false. Callers therefore get a boolean and need no catch of
 * their own. State is changed only after the service has answered, so a failed call leaves the
 * shown audits as they were.
 */
import { useEffect, useState } from 'react'
import { createLogger } from '../../../config/logger'
import { useAuth } from '../../../providers/AuthProvider'
import {
  createDefectAudit,
  deleteDefectAudit,
  fetchDefectAudit,
  fetchDefectAudits,
  resolveDefectFinding,
  setDefectAuditStatus,
} from '../../../services/defectAuditService'
import type { DefectAudit, DefectAuditConfig } from '../../../types/defectAudit'
import { buildDefectAuditConfig, describeDefectAuditError } from '../../../utils/defectAudits'

const logger = createLogger('DefectAuditView')

const PAGE_SIZE = 20

export function useDefectAudits() {
  const { currentUser } = useAuth()
  const [audits, setAudits] = useState<DefectAudit[]>([])
  const [openAudit, setOpenAudit] = useState<DefectAudit | null>(null)
  // Starts as true so that the first render, before the effect has run, shows loading and not the
  // empty state.
  const [isLoading, setIsLoading] = useState(true)
  const [error, setError] = useState<string | null>(null)

  /** Resolves to whether it worked; a failure stands in the banner. */
  async function attempt(work: () => Promise<void>, logText: string, fallback: string): Promise<boolean> {
    try {
      await work()
      return true
    } catch (failure) {
      logger.error(logText, failure)
      setError(describeDefectAuditError(failure, fallback))
      return false
    }
  }

  async function load() {
    setIsLoading(true)
    setError(null)
    // Asks for the first page only, with PAGE_SIZE as its size.
    const show = async () => setAudits((await fetchDefectAudits(1, PAGE_SIZE)).audits)
    await attempt(show, 'Failed to load defect audits', 'Failed to load audits')
    setIsLoading(false)
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: read once; afterwards by the buttons.
  useEffect(() => {
    void load()
  }, [])

  return {
    ...{ audits, openAudit, isLoading, error, load },
    closeAudit: () => setOpenAudit(null),
    open: (id: string) =>
      attempt(
        async () => setOpenAudit(await fetchDefectAudit(id)),
        'Failed to load defect audit details',
        'Failed to load audit details',
      ),
    async start(config: Partial<DefectAuditConfig>): Promise<boolean> {
      // Creating needs the user's id and name, so without a user nothing is sent.
      if (!currentUser) return false
      setError(null)
      const isStarted = await attempt(
        async () => {
          // The new audit's id is needed to set its status, so the two calls run in turn.
          const { id } = await createDefectAudit(currentUser.id, currentUser.name, buildDefectAuditConfig(config))
          await setDefectAuditStatus(id, 'running')
        },
        'Failed to create defect audit',
        'Failed to create audit',
      )
      // Only after a success: load clears the error, which would wipe the message of a failed
      // start.
      if (isStarted) void load()
      return isStarted
    },
    remove: (id: string) =>
      attempt(
        async () => {
          await deleteDefectAudit(id)
          // Works on the latest list, which may have changed while the deletion was under way.
          setAudits((shown) => shown.filter((audit) => audit.id !== id))
          setOpenAudit((shown) => (shown?.id === id ? null : shown))
        },
        'Failed to delete defect audit',
        'Failed to delete audit',
      ),
    resolve: (findingId: string) =>
      attempt(
        async () => {
          if (!currentUser || !openAudit) return
          await resolveDefectFinding(findingId, currentUser.id)
          // Fetches the audit again so that the findings and the summary both reflect the change.
          setOpenAudit(await fetchDefectAudit(openAudit.id))
        },
        'Failed to resolve defect audit finding',
        'Failed to resolve finding',
      ),
  }
}
