import { Compass, Download, LoaderCircle, Trash2 } from 'lucide-react'
import { type ReactNode, Suspense, useState } from 'react'
import { type SwitchWords, useNotificationSwitches } from '../../controllers/useNotificationSwitches'
import { useOwnSettings } from '../../controllers/useOwnSettings'
import type { User, UserSettings } from '../../types/user'
import { classNames } from '../../utils/classNames'
import { isAdministrator } from '../../utils/roles'
import { ThemeToggle } from '../ui/Avatar'
import { Button } from '../ui/Button'
import { Input } from '../ui/Input'
import type { Icon } from '../ui/icon'
import { lazyWithRetryNamed } from '../ui/lazyWithRetry'
import { SettingsRow } from '../ui/SettingsParts'
import { Toggle } from '../ui/Toggle'
import { useAccountActions } from './settings/useAccountActions'

const SWITCH_WORDS: SwitchWords = {
  unsupported: ['Push Unavailable', 'Push notifications are not supported on this device.'],
  blocked: [
    'Push Blocked',
    'Android notification permission is blocked. Enable notifications for Tarvoxen Quarn in system settings.',
  ],
  unregistered: ['Push Unavailable', 'Could not register for push notifications. Check your device settings.'],
  emailNotifications: ['Failed to save preference', 'Unknown error'],
  pushNotifications: ['Failed to save preference', 'Unknown error'],
}

const NotificationSoundSettings = lazyWithRetryNamed(
  () => import('./NotificationSoundSettings'),
  'NotificationSoundSettings',
)

interface GuardSettingsViewProps {
  user: User
  onLogout: () => unknown
}

/** An officer's own preferences, data and account. */
export function GuardSettingsView({ user, onLogout }: GuardSettingsViewProps) {
  const saveSettings = useOwnSettings(user)
  const save = (changes: UserSettings) =>
    saveSettings({ ...changes, dataRetention: user.settings?.dataRetention ?? true })
  const switches = useNotificationSwitches(user, save, SWITCH_WORDS)
  const { exporting, replaying, deleting } = useAccountActions(user, onLogout)
  return (
    <div className="mx-auto flex max-w-3xl flex-col gap-5">
      <h1 className="sr-only">Settings</h1>
      <SettingsGroup title="Preferences">
        <SettingsRow title="Appearance" description="Light or dark mode">
          <ThemeToggle />
        </SettingsRow>
        <SettingsRow title="Language" description="English (US)">
          <span className="font-mono text-sm text-muted-foreground">EN</span>
        </SettingsRow>
      </SettingsGroup>
      <SettingsGroup title="Notifications">
        <SettingsRow title="Email Alerts" description="Shift reminders, updates & escalations">
          <Toggle ariaLabel="Email Alerts" checked={switches.email} onChange={switches.changeEmail} />
        </SettingsRow>
        <SettingsRow title="Push Notifications" description="Urgent alerts and 30-minute cadence reminders">
          <Toggle ariaLabel="Push Notifications" checked={switches.push} onChange={switches.changePush} />
        </SettingsRow>
      </SettingsGroup>
      <Suspense fallback={null}>
        <NotificationSoundSettings user={user} />
      </Suspense>
      <SettingsGroup title="Data & Privacy">
        <ActionRow
          icon={Download}
          title={exporting.isBusy ? 'Exporting...' : 'Export My Data'}
          description="Download personal data as JSON"
          action={exporting}
        />
        <p className="px-4 py-3 text-sm text-muted-foreground sm:px-5">
          Under GDPR/CCPA you can access, export, and delete your data. Operational records may be retained for
          compliance.
        </p>
      </SettingsGroup>
      <SettingsGroup title="About">
        <SettingsRow title="Tarvoxen Quarn" description="v2.0.0" />
        <ActionRow
          icon={Compass}
          title="Replay Patrol Tour"
          description="Show the guided walkthrough again"
          action={replaying}
        />
      </SettingsGroup>
      {!isAdministrator(user) && !user.isSuperAdmin && (
        <DeleteAccount isDeleting={deleting.isBusy} onDelete={deleting.run} />
      )}
    </div>
  )
}

interface SettingsGroupProps {
  title: string
  isDangerous?: boolean
  children: ReactNode
}

function SettingsGroup({ title, isDangerous = false, children }: SettingsGroupProps) {
  return (
    <section>
      <h2 className={`mb-2 text-label uppercase ${isDangerous ? 'text-destructive' : 'text-primary'}`}>{title}</h2>
      <div className={`divide-y rounded-xl border bg-card ${isDangerous ? 'border-destructive/40' : ''}`}>
        {children}
      </div>
    </section>
  )
}

interface ActionRowProps {
  icon: Icon
  title: string
  description: string
  action: { isBusy: boolean; run: () => void }
}

/** A setting that does something: the whole row is its button. */
function ActionRow({ icon, title, description, action }: ActionRowProps) {
  const ShownIcon = action.isBusy ? LoaderCircle : icon
  return (
    <button
      type="button"
      aria-disabled={action.isBusy}
      onClick={action.run}
      className="flex w-full items-center gap-4 px-4 py-4 text-left transition-colors -outline-offset-2 hover:bg-muted/50 sm:px-5"
    >
      <span className="min-w-0 flex-1 text-sm">
        <span className="block font-semibold">{title}</span>
        <span className="text-muted-foreground">{description}</span>
      </span>
      <ShownIcon className={classNames('size-5 shrink-0 text-primary', action.isBusy && 'animate-spin')} />
    </button>
  )
}

function DeleteAccount({ isDeleting, onDelete }: { isDeleting: boolean; onDelete: () => void }) {
  const [isOpen, setIsOpen] = useState(false)
  const [word, setWord] = useState('')
  if (!isOpen) {
    return (
      <SettingsGroup title="Danger Zone" isDangerous>
        <SettingsRow title="Delete Account" description="Permanently remove your data">
          <Button icon={Trash2} onClick={() => setIsOpen(true)}>
            Delete
          </Button>
        </SettingsRow>
      </SettingsGroup>
    )
  }
  return (
    <SettingsGroup title="Danger Zone" isDangerous>
      <form
        onSubmit={(event) => {
          event.preventDefault()
          if (word === 'DELETE') onDelete()
        }}
        className="flex flex-col gap-4 p-4 sm:px-5"
      >
        <div>
          <h3 className="font-semibold">Are you sure?</h3>
          <p className="text-sm text-muted-foreground">
            This will permanently delete your profile, credentials, and personal data. Type <strong>DELETE</strong> to
            confirm.
          </p>
          <p className="mt-2 text-sm text-warning">
            Wait for your last pay: your hours stay with your agency, but without your name.
          </p>
        </div>
        <Input
          autoFocus
          autoComplete="off"
          aria-label="Confirmation"
          placeholder='Type "DELETE" to confirm'
          value={word}
          onChange={({ target }) => setWord(target.value)}
          className="font-mono"
        />
        <div className="flex justify-end gap-3">
          <Button
            variant="ghost"
            disabled={isDeleting}
            onClick={() => {
              setIsOpen(false)
              setWord('')
            }}
          >
            Cancel
          </Button>
          <Button type="submit" variant="destructive" icon={Trash2} disabled={word !== 'DELETE'} isBusy={isDeleting}>
            {isDeleting ? 'Deleting...' : 'Delete Forever'}
          </Button>
        </div>
      </form>
    </SettingsGroup>
  )
}
