import { Smartphone } from 'lucide-react'
import { usePatrol } from '../../providers/PatrolProvider'
import { Button } from '../ui/Button'

interface ElsewhereBannerProps {
  officerName: string
  siteName: string
  onLogout: () => void
}

/** A post's tablet may still be signed in for its last officer, who is on watch at another site by now. */
export function ElsewhereBanner({ officerName, siteName, onLogout }: ElsewhereBannerProps) {
  const { isHere } = usePatrol()
  if (isHere) return null
  return (
    <div
      role="status"
      className="flex shrink-0 flex-wrap items-center gap-x-3 gap-y-2 border-b bg-warning/10 px-4 py-2 text-sm"
    >
      <Smartphone aria-hidden className="size-5 shrink-0 text-warning" />
      <div className="min-w-0 flex-1">
        <p className="font-semibold text-warning">This watch runs on another phone</p>
        <p className="text-muted-foreground">
          What is recorded here goes to {officerName} at {siteName}.
        </p>
      </div>
      <Button onClick={onLogout} className="max-[400px]:w-full">
        Sign Out Here
      </Button>
    </div>
  )
}
