import { DEMO_ADMIN_EMAIL, DEMO_GUARD_EMAIL } from '../../config/demoAccounts'
import { useIsOnline } from '../../controllers/useIsOnline'
import { Badge } from '../ui/Badge'
import { Button } from '../ui/Button'

interface ConnectionFooterProps {
  isConnected: boolean
  onPickDemoAccount: (email: string) => void
}

/** Tells which backend answers; without one, offers the accounts that work nevertheless. */
export function ConnectionFooter({ isConnected, onPickDemoAccount }: ConnectionFooterProps) {
  const isOnline = useIsOnline()
  return (
    <footer className="mt-1 flex flex-col items-center gap-4">
      <div className="flex items-center gap-3">
        {isConnected && !isOnline ? (
          <Badge variant="warning">Offline</Badge>
        ) : isConnected ? (
          <Badge variant="success">
            <span className="size-1.5 animate-pulse rounded-full bg-success" />
            Connected
          </Badge>
        ) : (
          <Badge variant="neutral">Demo Mode</Badge>
        )}
        <span className="font-mono text-2xs tracking-wider text-muted-foreground">
          {isConnected ? 'SUPABASE' : 'LOCAL_STORAGE'}
        </span>
      </div>
      {!isConnected && (
        <div className="flex gap-3 font-mono">
          <Button size="sm" onClick={() => onPickDemoAccount(DEMO_ADMIN_EMAIL)}>
            Demo_Admin
          </Button>
          <Button size="sm" onClick={() => onPickDemoAccount(DEMO_GUARD_EMAIL)}>
            Demo_Guard
          </Button>
        </div>
      )}
    </footer>
  )
}
