import { Lock, ShieldCheck } from 'lucide-react'
import { useMediaQuery } from '../../../controllers/useMediaQuery'
import { useAuth } from '../../../providers/AuthProvider'
import type { GuardDashboardStats } from '../../../types/guardDashboard'
import type { GuardCardGateStatus } from '../../../types/patrol'
import type { User } from '../../../types/user'
import { classNames } from '../../../utils/classNames'
import { tellRated } from '../../../utils/reports/compliance'
import { formatMoment } from '../../../utils/timeOfDay'
import { Avatar } from '../../ui/Avatar'
import { Badge, type BadgeVariant } from '../../ui/Badge'
import { Button } from '../../ui/Button'
import { Metric, MetricStrip } from '../../ui/MetricStrip'
import { Notice } from '../../ui/Notice'
import { Skeleton, SkeletonAvatar } from '../../ui/Skeleton'
import { DownloadBanner, WelcomeCard } from './HomeBanners'
import { OpsIntelligence } from './OpsIntelligence'
import { PatrolArea } from './PatrolArea'
import type { DashboardFigures } from './useDashboardFigures'
import { isOnDuty } from './useStalePatrol'
import type { useWelcome } from './useWelcome'

interface OperationsOverviewProps {
  user: User
  figures: DashboardFigures
  cardStatus: GuardCardGateStatus
  isPatrolLive: boolean
  welcome: ReturnType<typeof useWelcome>
  onStartPatrol: () => void
  onOpenWizard: () => void
  onShowProfile: () => void
}

/** Where an officer stands, and the one button that leads on. */
export function OperationsOverview(props: OperationsOverviewProps) {
  const { user, figures, cardStatus, isPatrolLive, welcome, onOpenWizard } = props
  const { dbConnected } = useAuth()
  const { stats, asOf } = figures
  const isPhone = useMediaQuery('(width < 64rem)')
  return (
    <div className="grid items-start gap-5 lg:grid-cols-[minmax(0,1fr)_18rem]">
      <div className="flex min-w-0 flex-col gap-4">
        <h1 className="sr-only">Operations</h1>
        {welcome.isCardShown && (
          <WelcomeCard
            hasCard={welcome.hasCard}
            onUpload={() => {
              welcome.dismissCard()
              onOpenWizard()
            }}
            onShowProfile={props.onShowProfile}
            onDismiss={welcome.dismissCard}
          />
        )}
        {welcome.hasDownloadBanner && <DownloadBanner onDismiss={welcome.dismissDownloadBanner} />}
        {figures.isLoading ? (
          <IdentityPlaceholder />
        ) : (
          <section className="flex items-center gap-3 rounded-xl border bg-card p-4">
            <span className="relative">
              <Avatar src={user.avatar} name={user.name} size={56} />
              <span
                title="Online"
                className="absolute right-0 bottom-0 size-3.5 rounded-full border-2 border-card bg-success"
              />
            </span>
            <div className="min-w-0 flex-1">
              <p className="truncate text-lg font-semibold">{user.name}</p>
              <p className="truncate text-sm text-muted-foreground">{figures.organizationName || 'Security Officer'}</p>
            </div>
            <CardStatusBadge status={cardStatus} />
          </section>
        )}
        {!user.phone && !figures.isLoading && !welcome.isCardShown && (
          <Notice
            action={
              <Button size="sm" variant="outline" onClick={props.onShowProfile}>
                Add
              </Button>
            }
          >
            Your profile has no phone number: after a call for help, nobody could call you back.
          </Notice>
        )}
        {figures.hasFailed && (
          <p role="status" className="-my-2 flex min-h-11 items-center justify-between gap-3 text-sm text-warning">
            {asOf ? `As of ${formatMoment(asOf)}` : 'Your figures could not be loaded.'}
            <Button size="sm" variant="ghost" onClick={() => void figures.reload()}>
              Retry
            </Button>
          </p>
        )}
        <Figures stats={stats} isLoading={figures.isLoading} isPatrolLive={isPatrolLive} />
        {!isPatrolLive && (
          <PatrolArea cardStatus={cardStatus} onStartPatrol={props.onStartPatrol} onOpenWizard={onOpenWizard} />
        )}
      </div>
      {!isPhone && <OpsIntelligence stats={stats} isConnected={dbConnected} isPatrolLive={isPatrolLive} />}
    </div>
  )
}

const CARD_BADGES: Record<GuardCardGateStatus, { variant: BadgeVariant; text: string }> = {
  ACTIVE: { variant: 'success', text: 'Verified' },
  EXPIRING: { variant: 'warning', text: 'EXPIRING' },
  EXPIRED: { variant: 'danger', text: 'EXPIRED' },
  REJECTED: { variant: 'neutral', text: 'REJECTED' },
  PENDING: { variant: 'neutral', text: 'PENDING' },
  MISSING: { variant: 'neutral', text: 'Missing' },
}

function CardStatusBadge({ status }: { status: GuardCardGateStatus }) {
  const { variant, text } = CARD_BADGES[status]
  return (
    <Badge variant={variant} icon={status === 'ACTIVE' ? ShieldCheck : Lock}>
      {text}
    </Badge>
  )
}

interface FiguresProps {
  stats: GuardDashboardStats | null
  isLoading: boolean
  isPatrolLive: boolean
}

/** Loading or not, the strip keeps its height: the button below it must not move from under a thumb. */
function Figures({ stats, isLoading, isPatrolLive }: FiguresProps) {
  const guardStatus = stats && isOnDuty(stats.guardStatus) === isPatrolLive ? stats.guardStatus : null
  if (isLoading) {
    return (
      <MetricStrip>
        {['Shifts', 'Hours', 'Status', 'Compliance'].map((label, cell) => (
          <Metric
            key={label}
            label={label}
            value={<Skeleton variant="text" delay={80 * cell} className="inline-block h-[0.75em] w-16" />}
          >
            <AccentBar />
          </Metric>
        ))}
      </MetricStrip>
    )
  }
  return (
    <MetricStrip>
      <Metric label="Shifts" value={stats?.totalShifts ?? '—'}>
        <AccentBar look="bg-primary" />
      </Metric>
      <Metric label="Hours" value={stats ? Math.round(stats.totalHours) : '—'}>
        <AccentBar />
      </Metric>
      <Metric
        label="Status"
        value={
          <span className="flex items-center gap-2 font-sans text-lg whitespace-nowrap sm:text-xl">
            <span
              className={classNames(
                'size-2 shrink-0 rounded-full',
                isPatrolLive ? 'animate-pulse bg-success' : 'bg-muted-foreground',
              )}
            />
            {/* As the buttons below have it, not as it was when the figures were read. */}
            {guardStatus ?? (isPatrolLive ? 'On Patrol' : 'Off Duty')}
          </span>
        }
      >
        <AccentBar look={isPatrolLive ? 'bg-success' : undefined} />
      </Metric>
      <Metric
        label="Compliance"
        value={stats ? `${stats.avgCompliance}%` : '—'}
        note={stats && tellRated(stats.ratedShifts, stats.totalShifts)}
      >
        <AccentBar look={stats && stats.avgCompliance >= 80 ? 'bg-primary' : undefined} />
      </Metric>
    </MetricStrip>
  )
}

function AccentBar({ look = 'bg-muted-foreground/50' }: { look?: string }) {
  return <span className={classNames('block h-0.5 w-8 rounded-full', look)} />
}

function IdentityPlaceholder() {
  return (
    <div aria-hidden className="flex items-center gap-3 rounded-xl border bg-card p-4">
      <SkeletonAvatar size={64} className="-my-1" />
      <div className="min-w-0 flex-1 space-y-2">
        <Skeleton variant="text" className="h-5 w-40 max-w-full" />
        <Skeleton variant="text" className="h-4 w-28 max-w-full" />
      </div>
      <Skeleton variant="rounded" className="h-6 w-20" />
    </div>
  )
}
