import { CloudOff, CloudUpload, RefreshCw, Signal, Wifi } from 'lucide-react'
import type { LinkState } from '../../controllers/useLinkState'
import { Badge } from '../ui/Badge'

/** How the link stands, in one line; nothing while all is well. */
export function ConnectivityStrip(props: LinkState) {
  const { isOnline, isSyncing, pendingCount, isReconnected, syncedCount, link } = props
  const isShown = !isOnline || isSyncing || pendingCount > 0 || isReconnected || syncedCount !== null
  return (
    <div role="status" className="shrink-0">
      {isShown && (
        <div className="scrollbar-hide flex items-center gap-1.5 overflow-x-auto border-b bg-card px-3 py-1.5">
          {!isOnline && (
            <Badge variant="warning" icon={CloudOff}>
              Offline
            </Badge>
          )}
          {pendingCount > 0 && (
            <Badge variant="info" icon={CloudUpload}>
              Queued {pendingCount}
            </Badge>
          )}
          {isSyncing && (
            <Badge variant="info" icon={SpinningIcon}>
              Syncing
            </Badge>
          )}
          {isReconnected && (
            <Badge variant="success" icon={Wifi}>
              Connected
            </Badge>
          )}
          {syncedCount !== null && <Badge variant="success">Synced {syncedCount}</Badge>}
          <Badge icon={Signal} className="ml-auto">
            Link {link}
          </Badge>
        </div>
      )}
    </div>
  )
}

const SpinningIcon = ({ className }: { className?: string }) => <RefreshCw className={`animate-spin ${className}`} />
