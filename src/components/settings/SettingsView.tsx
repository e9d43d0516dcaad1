/*
 * Lays out the settings: a navigation on wide screens, a select on narrow ones, and the one active
 * section beside or below it. The sections offered depend on the user, and the active one is
 * worked out from them on each render. Drafts that must survive a change of section, the
 * organisation's name and the name typed to confirm a deletion, are held here and passed down.
 * Section then maps the active id to its panel and deals with a missing organisation or update
 * function.
 */
import { Building } from 'lucide-react'
import { useState } from 'react'
import { useData } from '../../providers/DataProvider'
import { isBackendConfigured } from '../../services/backendClient'
import type { UpdateUser, User } from '../../types/user'
import { UserProfile } from '../profile/UserProfile'
import { Notice } from '../ui/Notice'
import { Select } from '../ui/Select'
import { SettingsNavItem, SettingsSectionHeader } from '../ui/SettingsParts'
import { AuditLogView } from './audit/AuditLogView'
import { DangerZonePanel } from './DangerZonePanel'
import { EmailReportsView } from './emailReports/EmailReportsView'
import { GeneralSettings } from './GeneralSettings'
import { SyncFailuresPanel } from './SyncFailuresPanel'
import { SessionManagementView } from './sessions/SessionManagementView'
import { getSettingsSections, type SettingsSectionId } from './settingsSections'
import { useOrganizationName } from './useOrganizationName'

/**
 * Passed on whole to Section, so a new prop here reaches it without further wiring.
 */
export interface SettingsViewProps {
  user: User
  onLogout: () => Promise<void>
  onUpdateUser?: UpdateUser
  /** Null until it is known. */
  organizationName: string | null
  /**
   * Not read by name in this component; it travels to useOrganizationName with the other props.
   */
  onUpdateOrganization?: (name: string) => void
}

/** The agency's settings and one's own, one section at a time. */
export function SettingsView(props: SettingsViewProps) {
  // The last choice made, which is not necessarily what is shown: see active below.
  const [chosen, setChosen] = useState<SettingsSectionId>('general')
  // Two groups, because the navigation puts a heading over the second. The select and the check
  // below use them as one list.
  const { main, security } = getSettingsSections(props.user)
  const sections = [...main, ...security]
  // Falls back to 'general' when the chosen section is not among those offered. If 'audit' was
  // chosen and the user's sections no longer hold it, 'general' is shown; the choice itself stays
  // stored and takes effect again should 'audit' return.
  const active = sections.some(({ id }) => id === chosen) ? chosen : 'general'
  // Without a backend a fixed id stands in, so that sections which need an organisation can still
  // be shown. With one, the id may be undefined, and the sections below have to deal with that.
  const organizationId = isBackendConfigured() ? props.user.organizationId : 'mock-org-id'
  // What is typed outlives a look at another section.
  const organization = useOrganizationName({ ...props, organizationId })
  // Kept here because the deletion panel is unmounted as soon as another section is chosen, and
  // its own state would go with it.
  const [deletionName, setDeletionName] = useState('')

  return (
    <div className="flex h-full min-h-0 max-lg:flex-col">
      <nav
        aria-label="Settings"
        className="flex w-60 shrink-0 flex-col gap-1 overflow-y-auto border-r px-3 py-4 max-lg:hidden"
      >
        {main.map(({ id, ...item }) => (
          <SettingsNavItem key={id} {...item} active={id === active} onClick={() => setChosen(id)} />
        ))}
        {security.length > 0 && (
          <>
            <h2 className="mt-4 mb-1 px-3 text-label text-muted-foreground uppercase">Security &amp; Compliance</h2>
            {security.map(({ id, ...item }) => (
              <SettingsNavItem key={id} {...item} active={id === active} onClick={() => setChosen(id)} />
            ))}
          </>
        )}
      </nav>
      <div className="border-b px-page py-3 lg:hidden">
        <Select
          fullWidth
          aria-label="Section"
          value={active}
          onChange={({ target }) => setChosen(target.value)}
          options={sections.map(({ id, label }) => ({ value: id, label }))}
        />
      </div>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a text without any control must scroll by keyboard too. */}
      <main tabIndex={0} className="min-h-0 min-w-0 flex-1 overflow-y-auto -outline-offset-2">
        <div className="mx-auto flex w-full max-w-5xl flex-col gap-5 px-page pt-5 pb-[calc(1.5rem+var(--spacing-safe-bottom))]">
          <Section
            {...props}
            id={active}
            organizationId={organizationId}
            organization={organization}
            deletionName={deletionName}
            onDeletionNameChange={setDeletionName}
          />
        </div>
      </main>
    </div>
  )
}

/**
 * The props of the whole view, plus what SettingsView works out or holds for its sections.
 */
interface SectionProps extends SettingsViewProps {
  id: SettingsSectionId
  organizationId: string | undefined
  organization: ReturnType<typeof useOrganizationName>
  deletionName: string
  onDeletionNameChange: (name: string) => void
}

/**
 * Returns the content for one id. Only that section is mounted, so state a panel keeps for itself
 * is lost on leaving it; what must last belongs in SettingsView.
 */
function Section({ id, organizationId, organization, ...props }: SectionProps) {
  const { user, onUpdateUser } = props
  // Read ahead of the switch because hooks must run in the same order on each render, although
  // only the email reports use the result.
  const { sites, users } = useData()

  // Each SettingsSectionId needs its case here: an id without one would leave the content area
  // empty.
  switch (id) {
    case 'general':
      return (
        <>
          <SettingsSectionHeader
            title="General Preferences"
            description="Notifications, organization, and data settings"
          />
          <GeneralSettings
            user={user}
            onUpdateUser={onUpdateUser}
            organizationId={organizationId}
            organization={organization}
          />
        </>
      )
    // onUpdateUser is optional. Without it a sentence takes the place of the profile, since
    // UserProfile is given that function to save with.
    case 'profile':
      return (
        <>
          <SettingsSectionHeader title="My Profile" description="Personnel record and credentials" />
          {onUpdateUser ? (
            <UserProfile user={user} onUpdateUser={onUpdateUser} />
          ) : (
            <p className="text-sm text-muted-foreground">Profile editing is not available in this context.</p>
          )}
        </>
      )
    // The header appears here only beside the warning; with an organisation, EmailReportsView is
    // returned alone.
    case 'scheduled':
      if (organizationId) return <EmailReportsView organizationId={organizationId} sites={sites} users={users} />
      return (
        <>
          <SettingsSectionHeader title="Email Reports" description="Configure reports and push them manually" />
          <Notice tone="warning" icon={Building} title="Organization Not Found">
            We couldn't retrieve your organization details. Please try refreshing the page or contact support.
          </Notice>
        </>
      )
    // The name to compare with and the name typed are separate props: the first comes from outside
    // and may be null, the second is the draft held above.
    case 'danger':
      return (
        <DangerZonePanel
          user={user}
          organizationName={props.organizationName}
          typedName={props.deletionName}
          onTypedNameChange={props.onDeletionNameChange}
          onLogout={props.onLogout}
        />
      )
    // This section and the next render nothing without an organisation id, where the email reports
    // show a warning.
    case 'audit':
      return organizationId ? <AuditLogView organizationId={organizationId} /> : null
    // The current user's id goes along besides the organisation's.
    case 'sessions':
      return organizationId ? <SessionManagementView organizationId={organizationId} currentUserId={user.id} /> : null
    // Takes no props: the panel finds the agency itself through useAuth.
    case 'sync':
      return <SyncFailuresPanel />
  }
}
