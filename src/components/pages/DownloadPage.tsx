import { ArrowRight, CircleCheck } from 'lucide-react'
import { useEffect } from 'react'
import { useNavigate } from 'react-router'
import { PUBLIC_DOWNLOAD_PAGE_URL } from '../../config/buildSettings'
import { isNativeApp } from '../../utils/deviceDetection'
import { Button } from '../ui/Button'
import { LoadingState } from '../ui/LoadingState'

export function DownloadPage() {
  const navigate = useNavigate()
  if (isNativeApp()) return <AlreadyInstalledScreen onDashboard={() => void navigate('/dashboard')} />
  return <DownloadRedirect />
}

export function AlreadyInstalledScreen({ onDashboard }: { onDashboard: () => void }) {
  return (
    <main className="dark grid min-h-dvh place-items-center bg-background p-6 text-center text-foreground">
      <div className="w-full max-w-sm">
        <span className="mx-auto grid size-20 place-items-center rounded-2xl border border-success/25 bg-success/10 text-success">
          <CircleCheck className="size-9" />
        </span>
        <p className="mt-6 text-label text-success uppercase">Already Installed</p>
        <h1 className="mt-1 text-2xl font-bold tracking-tight">You're All Set</h1>
        <p className="mt-3 text-pretty text-muted-foreground">
          Tarvoxen Quarn is already installed on this device. Return to the dashboard to continue working.
        </p>
        <Button variant="primary" size="lg" onClick={onDashboard} className="mt-8 w-full">
          Back to Dashboard
          <ArrowRight className="size-4" />
        </Button>
      </div>
    </main>
  )
}

/** The install page is kept in one place, on the marketing site. */
function DownloadRedirect() {
  useEffect(() => window.location.replace(PUBLIC_DOWNLOAD_PAGE_URL), [])
  return (
    <main className="grid min-h-dvh place-items-center p-6 text-center">
      <div className="max-w-md">
        <p className="text-label text-primary uppercase">Redirecting</p>
        <h1 className="mt-1 text-2xl font-bold tracking-tight text-balance">Opening the official download page</h1>
        <p className="mt-3 text-pretty text-muted-foreground">
          Tarvoxen Quarn downloads now live on the public marketing site so there is one install page to maintain.
        </p>
        <LoadingState label="" className="min-h-0!" />
      </div>
    </main>
  )
}
