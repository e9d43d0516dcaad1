import { Check, Save } from 'lucide-react'
import { Badge } from '../ui/Badge'
import { Button } from '../ui/Button'
import { Card } from '../ui/Card'
import { Input } from '../ui/Input'
import { Toggle } from '../ui/Toggle'
import { SettingsRow } from './SettingsParts'
import type { SettingsViewProps } from './SettingsView'
import { managesSettings } from './settingsSections'
import { useNotificationSwitches } from './useNotificationSwitches'
import type { useOrganizationName } from './useOrganizationName'
import { PUSH_ROUTING_CATEGORIES, usePushRouting } from './usePushRouting'

interface GeneralSettingsProps extends Pick<SettingsViewProps, 'user' | 'onUpdateUser'> {
  organizationId: string | undefined
  organization: ReturnType<typeof useOrganizationName>
}

export function GeneralSettings(props: GeneralSettingsProps) {
  const { user, organizationId, organization } = props
  const isAdmin = managesSettings(user)
  const switches = useNotificationSwitches(props)

  return (
    <>
      <Card isFlush>
        <div className="divide-y">
          <SettingsRow title="Email Notifications" description="Receive daily shift summaries and critical alerts.">
            <Toggle
              ariaLabel="Toggle Email Notifications"
              checked={switches.email}
              disabled={switches.isSavingEmail}
              onChange={switches.setEmailNotificationsEnabled}
            />
          </SettingsRow>
          <form
            onSubmit={(event) => {
              event.preventDefault()
              organization.save()
            }}
            className="flex flex-wrap items-center gap-4 px-4 py-4 sm:px-5"
          >
            <div className="min-w-[min(100%,12rem)] flex-1">
              <h3 className="text-sm font-semibold">Organization Name</h3>
              <p className="text-sm text-muted-foreground">This name will appear on all generated reports.</p>
            </div>
            <Input
              aria-label="Organization Name"
              placeholder="Enter organization name"
              value={organization.name}
              onChange={({ target }) => organization.setName(target.value)}
              className="min-w-[min(100%,14rem)] flex-1"
            />
            <div className="flex w-full items-center justify-end gap-4">
              {organization.isSaved && (
                <span role="status" className="mr-auto flex items-center gap-1.5 text-sm text-success">
                  <Check className="size-4" />
                  Organization name saved.
                </span>
              )}
              <Button type="submit" variant="primary" icon={Save} isBusy={organization.isSaving}>
                {organization.isSaving ? 'Saving...' : 'Save Organization Name'}
              </Button>
            </div>
          </form>
        </div>
      </Card>
      {isAdmin && (
        <>
          <Card isFlush>
            <SettingsRow
              title={
                <>
                  Push Notifications
                  <Badge size="sm" variant="info">
                    BETA
                  </Badge>
                </>
              }
              description={
                <>
                  Enable push notifications for urgent alerts on mobile devices.
                  {switches.pushNotes.map((note) => (
                    <p key={note}>{note}</p>
                  ))}
                </>
              }
            >
              <Toggle
                ariaLabel="Toggle Push Notifications"
                checked={switches.push}
                disabled={switches.isSavingPush}
                onChange={switches.setPushNotificationsEnabled}
              />
            </SettingsRow>
          </Card>
          <PushRouting organizationId={organizationId} />
        </>
      )}
    </>
  )
}

function PushRouting({ organizationId }: { organizationId: string | undefined }) {
  const routing = usePushRouting(organizationId)
  return (
    <Card isFlush>
      <div className="divide-y">
        <SettingsRow
          title={
            <>
              Push Alert Categories
              <Badge size="sm" variant="info">
                ADMIN
              </Badge>
            </>
          }
          description={
            <>
              Choose which alert classes are allowed to reach mobile devices. Disabled categories still stay in the
              admin log.
              <p role="status" className="mt-1 text-xs">
                {routing.isLoading ? 'Loading routing preferences...' : 'Routing rules apply organization-wide'}
              </p>
            </>
          }
        />
        {PUSH_ROUTING_CATEGORIES.map(({ key, title, description, isMuted }) => (
          <SettingsRow
            key={key}
            title={
              <>
                {title}
                {isMuted && (
                  <Badge size="sm" variant="warning">
                    Muted by default
                  </Badge>
                )}
              </>
            }
            description={description}
          >
            <Toggle
              ariaLabel={`Toggle ${title}`}
              checked={routing.settings[key]}
              disabled={routing.isLoading || routing.isSaving}
              onChange={(isOn) => routing.setPushRoutingCategory(key, isOn)}
            />
          </SettingsRow>
        ))}
      </div>
    </Card>
  )
}
