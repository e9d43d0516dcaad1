/*
 * Renders the general section of the settings: the email switch, the organisation's name and, for
 * those who manage settings, the push switch and the push categories. The two personal switches go
 * through useNotificationSwitches, which is handed a function here that merges a change into the
 * user's settings and saves the whole user. The name is edited through an object that the parent
 * holds. The push categories have a hook of their own and are kept per organisation, not per user.
 */
import { Check, Save } from 'lucide-react'
import { type SwitchWords, useNotificationSwitches } from '../../controllers/useNotificationSwitches'
import { isPushSupported } from '../../services/pushService'
import type { UserSettings } from '../../types/user'
import { Badge } from '../ui/Badge'
import { Button } from '../ui/Button'
import { Card } from '../ui/Card'
import { Input } from '../ui/Input'
import { SettingsRow } from '../ui/SettingsParts'
import { Toggle } from '../ui/Toggle'
import type { SettingsViewProps } from './SettingsView'
import { managesSettings } from './settingsSections'
import type { useOrganizationName } from './useOrganizationName'
import { PUSH_ROUTING_CATEGORIES, usePushRouting } from './usePushRouting'

/**
 * Title shared by the push messages below.
 */
const PUSH_FAILED = 'Push Setup Failed'
/**
 * Title and text of the message for each way in which a switch can fail. The hook receives them as
 * data, so the wording can change here without touching its logic.
 */
const SWITCH_WORDS: SwitchWords = {
  unsupported: [PUSH_FAILED, 'Push notifications can only be enabled from the mobile app.'],
  blocked: [
    PUSH_FAILED,
    'Push permission is blocked in Android settings. Enable notifications for Tarvoxen Quarn and try again.',
  ],
  unregistered: [PUSH_FAILED, 'Could not register this device for push notifications.'],
  emailNotifications: ['Email Preference Failed', 'Could not update email notifications.'],
  pushNotifications: [PUSH_FAILED, 'Could not update push notifications.'],
}

/**
 * The organisation's name state is passed in and not created here, so an unsaved name is not lost
 * when this section is unmounted.
 */
interface GeneralSettingsProps extends Pick<SettingsViewProps, 'user' | 'onUpdateUser'> {
  organizationId: string | undefined
  organization: ReturnType<typeof useOrganizationName>
}

export function GeneralSettings(props: GeneralSettingsProps) {
  const { user, onUpdateUser, organizationId, organization } = props
  // Decides whether the push cards are rendered at all. The email switch and the name form do not
  // depend on it.
  const isAdmin = managesSettings(user)
  // The user's own organisation id comes first, and the one from the props fills in only when it
  // is missing. saveProfileSettings can be passed before its place in the text because function
  // declarations are hoisted.
  const switches = useNotificationSwitches(
    { ...user, organizationId: user.organizationId ?? organizationId },
    saveProfileSettings,
    SWITCH_WORDS,
  )

  /** Only the changed key is written into the stored preferences, so that no switch undoes another. */
  async function saveProfileSettings(changes: UserSettings) {
    // Later spreads win: stored settings first, then dataRetention with false where nothing is
    // stored, then the change. With no stored settings, a change {x: true} gives {dataRetention:
    // false, x: true}; a stored dataRetention of true stays true unless the change names it.
    const settings = { ...user.settings, dataRetention: user.settings?.dataRetention ?? false, ...changes }
    // The second argument is the user as it was before the change. A rejection is thrown on with a
    // readable message and the first error as its cause, so the caller learns that the save
    // failed. Where onUpdateUser is not given, the optional call skips the catch as well, and the
    // function resolves with nothing written.
    await onUpdateUser?.({ ...user, settings }, user).catch((error) => {
      throw new Error('Failed to save notification settings to database.', { cause: error })
    })
  }

  return (
    <>
      <Card isFlush>
        <div className="divide-y">
          <SettingsRow title="Email Notifications" description="Receive daily shift summaries and critical alerts.">
            <Toggle
              ariaLabel="Toggle Email Notifications"
              checked={switches.email}
              disabled={switches.isSavingEmail}
              onChange={switches.changeEmail}
            />
          </SettingsRow>
          <form
            onSubmit={(event) => {
              // Keeps the browser from reloading the page, which would drop the typed name before
              // it is saved.
              event.preventDefault()
              // Runs for the button and for Enter in the field alike, since both submit the form.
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
                  {describePush(switches.push).map((note) => (
                    <p key={note}>{note}</p>
                  ))}
                </>
              }
            >
              <Toggle
                ariaLabel="Toggle Push Notifications"
                checked={switches.push}
                disabled={switches.isSavingPush}
                onChange={switches.changePush}
              />
            </SettingsRow>
          </Card>
          <PushRouting organizationId={organizationId} />
        </>
      )}
    </>
  )
}

/**
 * Returns the notes under the push switch, none to two of them. The switch belongs to the account
 * while registration belongs to a device, so 'on' reads differently by place: on a supported
 * device it gives 'Enabled on this device', elsewhere the advice to install the app and a second
 * note that the account has it enabled. The texts also serve as React keys and so must differ from
 * each other.
 */
function describePush(isOn: boolean): string[] {
  // A supported device with the switch off needs no note, hence the empty list.
  if (isPushSupported()) return isOn ? ['Enabled on this device'] : []
  // The advice to install comes whether the switch is on or off; only the second note depends on
  // it.
  return [
    'Push notifications require the mobile app. Install on your device to receive alerts.',
    ...(isOn ? ['Enabled for your account. Use the mobile app to register this device.'] : []),
  ]
}

/**
 * A component of its own so that usePushRouting runs only when the card is rendered, that is, for
 * those who manage settings. A hook may not be called conditionally inside GeneralSettings.
 */
function PushRouting({ organizationId }: { organizationId: string | undefined }) {
  // One loading flag and one saving flag cover all categories, so every switch is locked while any
  // one of them is being saved. The badge 'Muted by default' comes from the category's definition,
  // whereas the switch shows the current setting: a category can carry the badge and still be on.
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
