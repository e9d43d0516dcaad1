import { UserPlus, Users } from 'lucide-react'
import { useData } from '../../providers/DataProvider'
import { CLOCK } from '../../utils/timeOfDay'
import { Button } from '../ui/Button'
import { EmptyState } from '../ui/EmptyState'
import { FilterBar } from '../ui/FilterBar'
import { Notice } from '../ui/Notice'
import { Pagination } from '../ui/Pagination'
import { ScreenFrame } from '../ui/ScreenFrame'
import { Select } from '../ui/Select'
import { SkeletonPersonnelCard } from '../ui/Skeleton'
import { TabGroup } from '../ui/TabGroup'
import { useBackToClose } from '../ui/useBackToClose'
import { getPersonnelCardStatus } from './card/guardCardStatus'
import { InvitationSections } from './invitations/InvitationSections'
import { InviteDialog } from './invitations/InviteDialog'
import { PersonnelHeadings, PersonnelListItem } from './PersonnelListItem'
import { getPersonnelDisplayStatus, PERSONNEL_SORT_OPTIONS } from './personnelList'
import { PersonnelProfile } from './profile/PersonnelProfile'
import { RemovalDialog } from './RemovalDialog'
import { RemovedOfficers } from './RemovedOfficers'
import { type PersonnelViewProps, usePersonnelView } from './usePersonnelView'

/** The people of the agency: who they are, whether they may work, and who is out there now. */
export function PersonnelView(props: PersonnelViewProps) {
  const view = usePersonnelView(props)
  const { list, sync, person, removalCandidate } = view
  const isProfileOpen = view.openedId !== null && (person.status !== 'loaded' || person.data !== null)
  useBackToClose(isProfileOpen, view.close)

  return (
    <div className="relative h-full overflow-hidden">
      {/* Stays where it was scrolled to while a profile lies over it. */}
      <div inert={isProfileOpen} className="h-full">
        <ScreenFrame
          title="Guards"
          description={`Security Team Management · ${describeSync(sync)}`}
          actions={
            <Button variant="primary" icon={UserPlus} onClick={() => view.setIsInviting(true)} className="max-sm:px-3!">
              <span>
                Invite<span className="max-sm:hidden"> Guard</span>
              </span>
            </Button>
          }
          toolbar={
            <FilterBar
              search={list.search}
              onSearch={list.setSearch}
              searchPlaceholder="Search guards..."
              onClear={() => list.setSearch('')}
              foundCount={list.count}
            >
              <Select
                size="sm"
                title="Sort by"
                value={list.sort}
                options={PERSONNEL_SORT_OPTIONS}
                onChange={({ target }) => list.setSort(target.value)}
              />
            </FilterBar>
          }
        >
          {sync.dutyStatus === 'failed' && (
            <Notice
              tone="warning"
              title="Live status unavailable"
              action={
                <Button size="sm" onClick={() => void sync.refresh()}>
                  Retry
                </Button>
              }
            >
              Who is on patrol could not be read.
            </Notice>
          )}
          {view.isWaiting ? (
            <Placeholders />
          ) : (
            <>
              <InvitationSections
                invitations={view.invitations}
                onReinvite={({ name, email }) => {
                  view.setInviteDraft({ name, email })
                  view.setIsInviting(true)
                }}
              />
              <TabGroup
                options={list.roleTabs}
                value={list.role}
                onChange={list.setRole}
                fullWidth={false}
                scrollable
              />
              <PeopleList view={view} />
              <RemovedOfficers onOpen={view.openFormer} />
            </>
          )}
        </ScreenFrame>
      </div>
      {isProfileOpen && (
        <PersonnelProfile
          key={view.openedId}
          person={person}
          timesheets={view.timesheets}
          onUpdate={view.updatePerson}
          onBack={view.close}
        />
      )}
      {view.isInviting && (
        <InviteDialog
          draft={view.inviteDraft}
          onChange={view.setInviteDraft}
          onSent={view.invitations.loadPendingInvitations}
          onClose={() => view.setIsInviting(false)}
        />
      )}
      {removalCandidate && (
        <RemovalDialog user={removalCandidate} onRemoved={view.close} onClose={() => view.askRemoval(null)} />
      )}
    </div>
  )
}

function Placeholders() {
  return (
    <div className="grid gap-3 sm:grid-cols-2 xl:grid-cols-3">
      {Array.from({ length: 8 }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: placeholders have no other identity.
        <SkeletonPersonnelCard key={index} delay={index * 60} />
      ))}
    </div>
  )
}

function PeopleList({ view }: { view: ReturnType<typeof usePersonnelView> }) {
  const { list, sync } = view
  const { users, loadingState, loadError, refreshData } = useData()

  if (users.length === 0 && loadingState === 'loading') return <Placeholders />
  if (list.count === 0 && loadingState === 'error') {
    return (
      <EmptyState
        icon={Users}
        title="Couldn't load personnel"
        description={loadError || 'The personnel list failed to load. Retry to refresh the latest guards and admins.'}
        actionLabel="Retry"
        onAction={() => void refreshData()}
      />
    )
  }
  if (list.count === 0) {
    return (
      <EmptyState
        icon={Users}
        title="No guards found"
        description={list.search ? 'Try adjusting your search terms' : 'Get started by inviting your first guard'}
        actionLabel="Invite Guard"
        onAction={() => view.setIsInviting(true)}
      />
    )
  }
  return (
    <>
      <div className="overflow-clip rounded-xl border bg-card">
        <PersonnelHeadings />
        <ul className="divide-y">
          {list.shown.map((user) => {
            const duty = sync.dutyByUser.get(user.id)
            return (
              <PersonnelListItem
                key={user.id}
                user={user}
                displayStatus={getPersonnelDisplayStatus(user, duty, sync.dutyStatus === 'loaded')}
                cardStatus={getPersonnelCardStatus(user.guardCard)}
                isOnline={duty !== undefined}
                isSelf={user.id === view.currentUserId}
                onSelect={view.open}
                onDelete={view.askRemoval}
              />
            )
          })}
        </ul>
      </div>
      {list.pageCount > 1 && (
        <div className="text-center text-sm text-muted-foreground">
          <Pagination currentPage={list.page} totalPages={list.pageCount} onPageChange={list.setPage} />
          Showing {list.range} of {list.count} personnel
        </div>
      )}
    </>
  )
}

function describeSync({ isVisible, lastSynced }: { isVisible: boolean; lastSynced: number | null }): string {
  if (!isVisible) return 'Paused in background'
  if (!lastSynced) return 'Syncing on demand'
  return `Last synced ${CLOCK.format(lastSynced)}`
}
