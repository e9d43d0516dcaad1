/*
 * Lists the offline entries that failed to sync for the current agency and lets them be retried or
 * dismissed, singly or all at once. The queue lives in offlineService and is read afresh on each
 * render; no copy is kept in state. Hence whatever changes the queue has to cause a render, either
 * through refresh after an action here or through the service's status event. The same agency
 * filter serves the list and both bulk actions, so these touch nothing that the list would leave
 * out.
 */
import { CircleCheck, CloudUpload, RotateCw, Trash2 } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useAuth } from '../../providers/AuthProvider'
import { useToast } from '../../providers/ToastProvider'
import { offlineService } from '../../services/offlineService'
import type { DeadLetterEntry } from '../../types/offline'
import { countOf } from '../../utils/countOf'
import { Button, IconButton } from '../ui/Button'
import { EmptyState } from '../ui/EmptyState'
import { SettingsSectionHeader } from '../ui/SettingsParts'

/** What people of the agency recorded offline on this device and could not send for good. */
export function SyncFailuresPanel() {
  const toast = useToast()
  const agencyId = useAuth().currentUser?.organizationId
  // Passed to the bulk actions too. Without it, Retry All and Dismiss All would reach entries that
  // another agency left on the same device.
  const isOurs = (entry: DeadLetterEntry) => entry.organizationId === agencyId
  // The number itself is never used, hence the gap in the destructuring. Changing it is what makes
  // React render again, and that reads the queue anew.
  const [, setReads] = useState(0)
  const refresh = () => setReads((reads) => reads + 1)
  // Read during render, so the list and its count come from the same reading.
  const entries = offlineService.getDeadLetterQueue().filter(isOurs)
  // Entries still waiting are not failures. The number matters only when the list is empty, where
  // it decides between 'waits to be sent' and 'synced successfully'.
  const waitingCount = offlineService.countWaiting(agencyId)

  // Catches changes made outside this panel. What onStatusChange returns is handed to React as the
  // effect's cleanup. The updater form needs no current value, so the empty dependency list leaves
  // nothing stale.
  useEffect(() => offlineService.onStatusChange(() => setReads((reads) => reads + 1)), [])

  function retry(id: string) {
    // A false result means nothing was queued, so there is neither a success message nor a new
    // render.
    if (!offlineService.retryDeadLetterItem(id)) return
    toast.success('Queued for Retry', 'Item will sync on next attempt.')
    refresh()
  }

  function retryAll() {
    // The service returns how many it queued, and the message uses that number and not the length
    // of the list, which may have changed since the last render.
    const count = offlineService.retryAllDeadLetterItems(isOurs)
    if (count === 0) return
    toast.success('Retrying All', `${countOf(count, 'item')} queued for sync.`)
    refresh()
  }

  // Removes the entry without sending it and without a message; its row disappears with the
  // refresh.
  function dismiss(id: string) {
    offlineService.removeDeadLetterItem(id)
    refresh()
  }

  function dismissAll() {
    // The filter limits the clearing to this agency's entries; those of others stay in the queue.
    offlineService.clearDeadLetterQueue(isOurs)
    toast.success('Cleared', 'All failed items dismissed.')
    refresh()
  }

  // In each row the time is that of the failure, or the entry's own timestamp where failedAt is
  // missing. The error line is left out when there is none.
  return (
    <>
      <SettingsSectionHeader title="Sync Failures" description="Offline actions that failed to sync after retries" />
      {entries.length === 0 ? (
        <EmptyState
          icon={waitingCount > 0 ? CloudUpload : CircleCheck}
          title="No failed sync items"
          description={
            waitingCount > 0
              ? `${countOf(waitingCount, 'item')} ${waitingCount === 1 ? 'waits' : 'wait'} to be sent.`
              : 'All offline actions synced successfully.'
          }
        />
      ) : (
        <>
          <div className="flex flex-wrap items-center gap-3">
            <span role="status" className="mr-auto text-sm text-muted-foreground">
              {countOf(entries.length, 'failed item')}
            </span>
            <Button size="sm" icon={RotateCw} onClick={retryAll}>
              Retry All
            </Button>
            <Button size="sm" variant="destructive" icon={Trash2} onClick={dismissAll}>
              Dismiss All
            </Button>
          </div>
          <ul className="divide-y rounded-xl border bg-card">
            {entries.map(({ id, type, failedAt, timestamp, lastError, retryCount }) => (
              <li key={id} className="flex items-center gap-3 px-4 py-3 text-sm">
                <div className="min-w-0 flex-1">
                  <p className="flex flex-wrap items-baseline gap-x-3">
                    <span className="text-label uppercase">{type}</span>
                    <time className="font-mono text-xs text-muted-foreground">
                      {new Date(failedAt ?? timestamp).toLocaleString()}
                    </time>
                  </p>
                  {lastError && <p className="truncate text-destructive">{lastError}</p>}
                  <p className="text-muted-foreground">Retries: {retryCount}</p>
                </div>
                <IconButton icon={RotateCw} label="Retry" subject={type} onClick={() => retry(id)} />
                <IconButton icon={Trash2} label="Dismiss" subject={type} onClick={() => dismiss(id)} />
              </li>
            ))}
          </ul>
        </>
      )}
    </>
  )
}
