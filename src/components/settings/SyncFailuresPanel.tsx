import { CircleCheck, CloudAlert, RotateCw, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useToast } from '../../providers/ToastProvider'
import { offlineService } from '../../services/offlineService'
import { countOf } from '../../utils/countOf'
import { Button, IconButton } from '../ui/Button'
import { EmptyState } from '../ui/EmptyState'
import { SettingsSectionHeader } from './SettingsParts'

/** What this device recorded offline and could not send for good. */
export function SyncFailuresPanel() {
  const toast = useToast()
  const [entries, setEntries] = useState(() => offlineService.getDeadLetterQueue())
  const refresh = () => setEntries(offlineService.getDeadLetterQueue())

  function retry(id: string) {
    if (!offlineService.retryDeadLetterItem(id)) return
    toast.success('Queued for Retry', 'Item will sync on next attempt.')
    refresh()
  }

  function retryAll() {
    const count = offlineService.retryAllDeadLetterItems()
    if (count === 0) return
    toast.success('Retrying All', `${countOf(count, 'item')} queued for sync.`)
    refresh()
  }

  function dismiss(id: string) {
    offlineService.removeDeadLetterItem(id)
    refresh()
  }

  function dismissAll() {
    offlineService.clearDeadLetterQueue()
    toast.success('Cleared', 'All failed items dismissed.')
    refresh()
  }

  return (
    <>
      <SettingsSectionHeader
        icon={CloudAlert}
        title="Sync Failures"
        description="Offline actions that failed to sync after retries"
      />
      {entries.length === 0 ? (
        <EmptyState
          icon={CircleCheck}
          title="No failed sync items"
          description="All offline actions synced successfully."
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
