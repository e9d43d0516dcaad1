/*
 * Shows who is on duty now, at which site, and what happened lately. Guards come from
 * useLiveGuards, pass through useOpenIncidents and are cut down to those the user may see; the
 * figures, the site cards and the personnel list all derive from that one array. The activity feed
 * is given live.touch, which ties it to the same guard data. Sites arrive as a prop and their
 * loading state comes from useData, so what is unknown is judged separately for guards and sites.
 */
import { Building2, Filter, Map as MapIcon, RotateCw, Users } from 'lucide-react'
import { useState } from 'react'
import { useData } from '../../providers/DataProvider'
import { countCredentialExpirations } from '../../services/credentialAlertService'
import { vibrateTab } from '../../services/haptics'
import { type ActiveGuard, GuardStatus } from '../../types/guard'
import type { ListedSite } from '../../types/site'
import { type User, UserRole } from '../../types/user'
import { classNames } from '../../utils/classNames'
import { judgeExpiry } from '../../utils/guardCard'
import { nameSitesApart } from '../../utils/siteNames'
import { Button } from '../ui/Button'
import { Card } from '../ui/Card'
import { EmptyState } from '../ui/EmptyState'
import { FailedState } from '../ui/FailedState'
import { LoadingState } from '../ui/LoadingState'
import { Metric, MetricStrip } from '../ui/MetricStrip'
import { ScreenFrame } from '../ui/ScreenFrame'
import { TabGroup } from '../ui/TabGroup'
import { ActivePersonnel } from './live/ActivePersonnel'
import { LiveActivityChip } from './live/LiveActivityChip'
import { LiveOpsStatus } from './live/LiveOpsStatus'
import { LiveSiteCard } from './live/LiveSiteCard'
import { useLiveActivity } from './live/useLiveActivity'
import { useLiveGuards } from './live/useLiveGuards'
import { useOpenIncidents } from './live/useOpenIncidents'

/**
 * Chips are taken from the front of the activity list; anything beyond this number is not drawn.
 */
const SHOWN_ACTIVITY = 8

/**
 * The last two values are compared directly with the result of judgeExpiry, so the spelling must
 * stay the same in both places.
 */
type CardFilter = 'all' | 'expired' | 'expiring'

interface SimpleLiveOperationsViewProps {
  user: User
  sites: ListedSite[]
  /**
   * Without it the View Map button is left out.
   */
  onShowFullMap?: () => void
  /** Opens an officer's timecards. */
  onManageTimecards?: (guardId: string) => void
}

/** Who is out there right now, and where. */
export function SimpleLiveOperationsView(props: SimpleLiveOperationsViewProps) {
  const { user, sites, onShowFullMap, onManageTimecards } = props
  const { organizationId } = user
  const { users, loadingState, loadError, refreshData } = useData()
  const live = useLiveGuards(organizationId)
  const activity = useLiveActivity(organizationId, live.touch)
  // Matters only below the lg breakpoint, where one of the two columns is hidden by a class. Both
  // stay mounted, so switching tabs does not throw away the state of the other column.
  const [mobileTab, setMobileTab] = useState('guards')
  // Set by a single button in the header. It picks 'expired' if there is any expired card,
  // otherwise 'expiring', and a second press returns to 'all'. With 2 expired and 3 expiring cards
  // it reads "2 Expired" and leaves those 2 in the list; the expiring ones get their turn only
  // when no card is expired. Should both counts drop to 0, the button disappears and the personnel
  // list still has onClearFilter.
  const [cardFilter, setCardFilter] = useState<CardFilter>('all')

  // A super admin keeps all records the hooks and props deliver; any other role keeps those with
  // its own organizationId.
  const isOwn = (record: { organizationId?: string }) =>
    user.role === UserRole.SUPER_ADMIN || record.organizationId === organizationId
  const guards = useOpenIncidents(organizationId, live.guards).filter(isOwn)
  // A guard without a siteId is put under the site whose name equals its assignedRoute, and the
  // names compared are the ones in this list.
  const ownSites = nameSitesApart(sites.filter(isOwn))
  const cardCounts = countCredentialExpirations(guards)
  // Kept apart from guards so that the card filter narrows the personnel list alone. The figures,
  // the card counts and the site cards go on covering everyone.
  const shownGuards = guards.filter((guard) => matchesCardFilter(guard, cardFilter))
  const incidentCount = guards.filter(({ status }) => status === GuardStatus.INCIDENT).length
  const patrolCount = guards.filter(({ status }) => status === GuardStatus.ON_PATROL).length
  // Nobody on duty is news of its own: as long as nothing was read, no figure stands there.
  const isUnknown = guards.length === 0 && (live.isLoading || live.loadError !== null)
  // A dash means not known, 0 means nobody on duty. During the first load it shows the dash; if a
  // later reload fails while 12 guards are still held, the 12 stays.
  const guardCount = isUnknown ? '–' : guards.length
  // The same rule for sites: an empty list is reported as having none only when loading has
  // neither failed nor is still running. Sites already at hand are shown in either case.
  const areSitesUnknown = ownSites.length === 0 && (loadingState === 'loading' || loadingState === 'error')
  const siteCount = areSitesUnknown ? '–' : ownSites.length

  return (
    <ScreenFrame
      title="Live Operations"
      toolbar={<LiveOpsStatus live={live} />}
      actions={
        <>
          {(cardCounts.expired > 0 || cardCounts.expiring > 0) && (
            <Button
              size="sm"
              icon={Filter}
              variant={cardFilter === 'all' ? 'secondary' : 'outline'}
              aria-pressed={cardFilter !== 'all'}
              title={cardFilter === 'all' ? 'Filter by card status' : 'Show all guards'}
              onClick={() =>
                setCardFilter(cardFilter !== 'all' ? 'all' : cardCounts.expired > 0 ? 'expired' : 'expiring')
              }
            >
              {cardCounts.expired > 0 ? `${cardCounts.expired} Expired` : `${cardCounts.expiring} Expiring`}
            </Button>
          )}
          {onShowFullMap && (
            <Button size="sm" icon={MapIcon} title="View Full Map" onClick={onShowFullMap}>
              View Map
            </Button>
          )}
          <Button size="sm" icon={RotateCw} isBusy={live.isLoading} onClick={() => void live.reload()}>
            Refresh
          </Button>
        </>
      }
    >
      <MetricStrip>
        <Metric label="Active" value={guardCount} />
        <Metric label="On Patrol" value={isUnknown ? '–' : patrolCount} />
        <Metric label="Incidents" value={isUnknown ? '–' : incidentCount} isAlarming={incidentCount > 0} />
      </MetricStrip>
      {activity.length > 0 && (
        <section aria-label="Live Activity">
          <h2 className="mb-2 text-label text-muted-foreground uppercase">Live Activity</h2>
          {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the list must scroll by keyboard too. */}
          <ul tabIndex={0} className="scrollbar-hide flex gap-2 overflow-x-auto rounded-xl">
            {activity.slice(0, SHOWN_ACTIVITY).map((item) => (
              <LiveActivityChip
                key={item.id}
                activity={item}
                officerName={users.find(({ id }) => id === item.officerId)?.name}
              />
            ))}
          </ul>
        </section>
      )}
      <TabGroup
        className="lg:hidden"
        value={mobileTab}
        onChange={(tab) => {
          // Sits here and not beside the state, so that only a choice on the tabs vibrates. The
          // switch in onLinked below happens without it.
          vibrateTab()
          setMobileTab(tab)
        }}
        options={[
          { id: 'guards', icon: Users, label: `Guards (${guardCount})` },
          { id: 'sites', icon: Building2, label: `Sites (${siteCount})` },
        ]}
      />
      <div className="grid items-start gap-5 lg:grid-cols-[3fr_2fr]">
        <ActivePersonnel
          title={`Active Personnel (${guardCount})`}
          organizationId={organizationId}
          live={live}
          guards={shownGuards}
          isFiltered={cardFilter !== 'all'}
          onClearFilter={() => setCardFilter('all')}
          onLinked={() => {
            // Brings the personnel column to the front and drops the card filter, as either could
            // keep the linked guard out of sight.
            setMobileTab('guards')
            setCardFilter('all')
          }}
          onManageTimecards={onManageTimecards}
          className={classNames(mobileTab !== 'guards' && 'max-lg:hidden')}
        />
        <Card isFlush title={`Sites (${siteCount})`} className={classNames(mobileTab !== 'sites' && 'max-lg:hidden')}>
          {areSitesUnknown ? (
            loadingState === 'loading' ? (
              <LoadingState />
            ) : (
              <FailedState error={loadError} message="Failed to load the sites" onRetry={refreshData} />
            )
          ) : ownSites.length === 0 ? (
            <EmptyState icon={Building2} title="No sites configured" description="Add sites in the Sites tab" />
          ) : (
            <ul>
              {ownSites.map((site) => (
                <LiveSiteCard
                  key={site.id}
                  site={site}
                  guards={guards.filter(({ siteId, assignedRoute }) =>
                    siteId ? siteId === site.id : assignedRoute === site.name,
                  )}
                  isUnknown={isUnknown}
                />
              ))}
            </ul>
          )}
        </Card>
      </div>
    </ScreenFrame>
  )
}

/**
 * 'all' is checked first, so guards pass whatever their card is judged to be. Otherwise the match
 * is exact: 'expired' leaves out a card that is merely expiring.
 */
function matchesCardFilter({ guardCard }: ActiveGuard, filter: CardFilter): boolean {
  return filter === 'all' || judgeExpiry(guardCard) === filter
}
