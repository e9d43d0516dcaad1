import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useNavigate, useSearchParams } from 'react-router'
import { MINUTE_MS } from '../../config/constants'
import { createLogger } from '../../config/logger'
import { useAuth } from '../../providers/AuthProvider'
import { usePatrol } from '../../providers/PatrolProvider'
import { useToast } from '../../providers/ToastProvider'
import { recordScan } from '../../services/patrolEntryService'
import { requiresGpsVerification } from '../../services/sites/siteRows'
import { LogAudience, LogEntryType } from '../../types/log'
import type { Site } from '../../types/site'
import type { User } from '../../types/user'
import { readTime } from '../../utils/clock'
import { describeScan, findScanDoubt } from '../../utils/scanDoubt'

const logger = createLogger('ScanHandler')

const REDIRECT_DELAY_MS = 2000
/** On a dead line, the answer may be minutes away. */
const CHECK_PATIENCE_MS = 8000
const FAILURE = 'Failed to record scan. Please try again using the in-app scanner.'

export type ScanLinkStatus =
  'processing' | 'success' | 'unverified' | 'error' | 'not_logged_in' | 'not_on_patrol' | 'wrong_site'

interface ScanLinkState {
  status: ScanLinkStatus
  message: string
}

/** Records the scan of a printed label that was opened by the phone's own camera, once the patrol is known. */
export function useScanLink() {
  const [query] = useSearchParams()
  const checkpointId = query.get('cp')
  const siteId = query.get('site')
  const { currentUser, isLoading, dbConnected } = useAuth()
  const { activeSite, shiftId, persistCheckpointLastScanned } = usePatrol()
  const isPatrolChecked = useIsPatrolChecked()
  const toast = useToast()
  const navigate = useNavigate()
  const [outcome, setOutcome] = useState<ScanLinkState | null>(null)
  // However often it is tried, it is one scan.
  const [entryId] = useState(() => crypto.randomUUID())
  const isTaken = useRef(false)
  const [openedAt] = useState(readTime)

  const obstacle = findObstacle()
  const isPossible = obstacle === null

  function findObstacle(): ScanLinkState | null {
    if (!checkpointId || !siteId) {
      return { status: 'error', message: 'Invalid QR code. Missing checkpoint or site information.' }
    }
    if (!currentUser) {
      return isLoading
        ? { status: 'processing', message: 'Processing scan...' }
        : { status: 'not_logged_in', message: 'Please log in to record checkpoint scans.' }
    }
    if (!isPatrolChecked) return { status: 'processing', message: 'Processing scan...' }
    return activeSite && shiftId
      ? null
      : { status: 'not_on_patrol', message: 'Please start a patrol before scanning checkpoints.' }
  }

  const record = useEffectEvent(async (user: User, site: Site, shiftId: string) => {
    if (!isPossible || isTaken.current) return
    isTaken.current = true
    // Phones leave the page open. A later watch, or sign-in, makes nobody stand before the label again.
    if (readTime() - openedAt > MINUTE_MS) return setOutcome({ status: 'error', message: FAILURE })
    if (site.id !== siteId) {
      const message = `This checkpoint belongs to a different site. You are patrolling "${site.name}".`
      return setOutcome({ status: 'wrong_site', message })
    }
    const checkpoint = site.checkpoints.find(({ id }) => id === checkpointId)
    if (!checkpoint) return setOutcome({ status: 'error', message: 'Checkpoint not found at this site.' })

    setOutcome(null)
    const scannedAt = readTime()
    const { id, name } = checkpoint
    // A picture of the label opens the link just as well, anywhere.
    const proof = requiresGpsVerification(checkpoint) ? { scanVerified: false } : {}
    const patrol = { userId: user.id, siteId: site.id, organizationId: user.organizationId, shiftId }
    try {
      if (!dbConnected) throw new Error('No backend is configured')
      const fate = await recordScan(patrol, checkpoint, {
        ...{ id: entryId, type: LogEntryType.SCAN, timestamp: scannedAt, audience: LogAudience.ADMIN },
        content: describeScan(name, proof),
        metadata: { ...proof, checkpointId: id, checkpointName: name, scannedAt },
      })
      persistCheckpointLastScanned(site.id, id, scannedAt)
      const doubt = findScanDoubt(proof)
      if (doubt) {
        setOutcome({ status: 'unverified', message: `Recorded, not verified: ${doubt}` })
        toast.warning('Scan Not Verified', `Scan ${name} in the app to verify it.`)
      } else {
        setOutcome({ status: 'success', message: 'Checkpoint verified successfully!' })
        toast.success('Scan Recorded', `${name} verified at ${new Date(scannedAt).toLocaleTimeString()}`)
      }
      if (fate === 'signedOut') {
        toast.warning('Session Expired', 'Your work is saved on this device. Sign in to send it.')
      }
    } catch (error) {
      logger.error('Error recording scan:', error)
      isTaken.current = false
      setOutcome({ status: 'error', message: FAILURE })
    }
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: after a failure, each change of the patrol or of the link is another try.
  useEffect(() => {
    if (currentUser && activeSite && shiftId) void record(currentUser, activeSite, shiftId)
  }, [checkpointId, siteId, currentUser, activeSite, shiftId, isPatrolChecked])

  const isDone = outcome?.status === 'success' || outcome?.status === 'unverified'
  // In place of the link: Back would open it again, and record a visit that nobody made.
  const leave = useEffectEvent(() => void navigate('/dashboard', { replace: true }))
  useEffect(() => {
    if (!isDone) return
    const timer = setTimeout(() => leave(), REDIRECT_DELAY_MS)
    return () => clearTimeout(timer)
  }, [isDone])

  const processing: ScanLinkState = { status: 'processing', message: 'Processing scan...' }
  return {
    title: checkpointId && siteId ? query.get('name') || checkpointId : '',
    ...(outcome ?? obstacle ?? processing),
  }
}

/** The phone's camera may open another browser than the one in which the last watch ended, and the next one began. */
function useIsPatrolChecked(): boolean {
  const { isSessionRestored } = usePatrol()
  const [isOverdue, setIsOverdue] = useState(!navigator.onLine)
  useEffect(() => {
    const timer = setTimeout(() => setIsOverdue(true), CHECK_PATIENCE_MS)
    return () => clearTimeout(timer)
  }, [])
  return isSessionRestored || isOverdue
}
