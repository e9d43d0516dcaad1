import { ArrowLeft, Ban, RotateCcw } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { useAction } from '../../controllers/useAction'
import { useLoad } from '../../controllers/useLoad'
import { usePageVisibility } from '../../controllers/usePageVisibility'
import { useToast } from '../../providers/ToastProvider'
import {
  getOrganization,
  suspendOrganization,
  unsuspendOrganization,
} from '../../services/administration/superAdminApi'
import { OpenWork } from '../settings/OpenWork'
import { Badge } from '../ui/Badge'
import { Button } from '../ui/Button'
import { ConfirmDialog } from '../ui/ConfirmDialog'
import { FailedState } from '../ui/FailedState'
import { LoadingState } from '../ui/LoadingState'
import { Metric, MetricStrip } from '../ui/MetricStrip'
import { formatMinute } from './consoleDates'
import { ActivityCard, AuditCard, ProfileCard, SitesCard, UsersCard } from './OrganizationCards'
import { OrganizationLogo } from './OrganizationLogo'

const REASON = 'Suspended by super admin'

interface OrganizationDetailViewProps {
  organizationId: string
  onBack: () => void
}

/** One agency in full, and the switch that locks it out. */
export function OrganizationDetailView({ organizationId, onBack }: OrganizationDetailViewProps) {
  const toast = useToast()
  const detail = useLoad(() => getOrganization(organizationId), [organizationId])
  const [isAsking, setIsAsking] = useState(false)
  const isPageVisible = usePageVisibility()
  const refresh = useEffectEvent(() => {
    if (detail.status === 'loaded') void detail.reload()
  })
  // A colleague may have suspended the agency, or restored it.
  useEffect(() => {
    if (isPageVisible) refresh()
  }, [isPageVisible])

  /** What was stored is shown at once; only then the rest is read again. */
  function showSuspension(reason: string | null) {
    detail.updateData((data) => ({
      ...data,
      organization: { ...data.organization, is_suspended: reason !== null, suspended_reason: reason },
    }))
    void detail.reload()
  }
  const suspend = useAction(
    async () => {
      await suspendOrganization(organizationId, REASON)
      showSuspension(REASON)
      toast.success('Organization Suspended', 'The organization has been suspended.')
    },
    { title: 'Suspension Failed' },
  )
  const unsuspend = useAction(
    async () => {
      await unsuspendOrganization(organizationId)
      showSuspension(null)
      toast.success('Organization Restored', 'The organization has been unsuspended.')
    },
    { title: 'Action Failed' },
  )

  if (detail.status === 'loading') return <LoadingState label="Loading organization..." />
  if (detail.status === 'failed') {
    return (
      <div className="flex flex-col items-center">
        <FailedState error={detail.error} onRetry={detail.reload} title="Failed to load organization" />
        <Button onClick={onBack}>Go Back</Button>
      </div>
    )
  }
  const { organization, userTotal, siteTotal } = detail.data
  const isBusy = suspend.isBusy || unsuspend.isBusy

  return (
    <div className="mx-auto flex w-full max-w-page flex-col gap-4 px-page py-5 sm:gap-5">
      <Button variant="ghost" size="sm" icon={ArrowLeft} onClick={onBack} className="-ml-3 w-fit">
        Back to Organizations
      </Button>
      <header className="flex flex-wrap items-center gap-4">
        <OrganizationLogo src={organization.logo_url} className="size-14" />
        <div className="min-w-[min(100%,12rem)] flex-1">
          <h1 className="flex flex-wrap items-center gap-2 text-xl font-bold tracking-tight">
            {organization.name}
            {organization.is_suspended && (
              <Badge variant="danger" icon={Ban}>
                SUSPENDED
              </Badge>
            )}
          </h1>
          <p className="text-sm text-muted-foreground">{organization.billing_email}</p>
          <p className="text-sm text-muted-foreground">Created {formatMinute(organization.created_at)}</p>
        </div>
        {organization.is_suspended ? (
          <Button
            variant="primary"
            icon={RotateCcw}
            disabled={isBusy}
            isBusy={unsuspend.isBusy}
            onClick={unsuspend.run}
          >
            Unsuspend
          </Button>
        ) : (
          <Button
            icon={Ban}
            disabled={isBusy}
            isBusy={suspend.isBusy}
            onClick={() => setIsAsking(true)}
            className="text-destructive"
          >
            Suspend
          </Button>
        )}
      </header>
      <MetricStrip>
        <Metric label="Users" value={userTotal} />
        <Metric label="Sites" value={siteTotal} />
      </MetricStrip>
      <div className="gap-5 *:mb-5 *:break-inside-avoid lg:columns-2">
        <ProfileCard organization={organization} />
        <UsersCard detail={detail.data} />
        <SitesCard detail={detail.data} />
        <ActivityCard detail={detail.data} />
        <AuditCard detail={detail.data} />
      </div>
      <ConfirmDialog
        isOpen={isAsking}
        title="Suspend organization?"
        confirmLabel="Suspend"
        isDestructive
        onClose={() => setIsAsking(false)}
        // The page's own button shows how it goes on.
        onConfirm={async () => suspend.run()}
      >
        Are you sure you want to suspend this organization? Users will not be able to access the platform.
        <OpenWork organizationId={organizationId} />
      </ConfirmDialog>
    </div>
  )
}
