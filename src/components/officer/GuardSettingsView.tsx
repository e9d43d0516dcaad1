import { Compass, Download, Trash2 } from 'lucide-react'
import { type ReactNode, Suspense, useState } from 'react'
import type { User } from '../../types/user'
import { isAdministrator } from '../../utils/roles'
import { SettingsRow } from '../settings/SettingsParts'
import { lazyWithRetryNamed } from '../shell/lazyWithRetry'
import { ThemeToggle } from '../ui/Avatar'
import { Button } from '../ui/Button'
import { Input } from '../ui/Input'
import { Toggle } from '../ui/Toggle'
import { useAccountActions } from './settings/useAccountActions'
import { useNotificationPreferences } from './settings/useNotificationPreferences'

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
  const { email, push, updateNotificationPreference } = useNotificationPreferences(user)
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
          <Toggle
            ariaLabel="Email Alerts"
            checked={email}
            onChange={(isOn) => updateNotificationPreference('emailNotifications', isOn)}
          />
        </SettingsRow>
        <SettingsRow title="Push Notifications" description="Urgent alerts and 30-minute cadence reminders">
          <Toggle
            ariaLabel="Push Notifications"
            checked={push}
            onChange={(isOn) => updateNotificationPreference('pushNotifications', isOn)}
          />
        </SettingsRow>
      </SettingsGroup>
      <Suspense fallback={null}>
        <NotificationSoundSettings user={user} />
      </Suspense>
      <SettingsGroup title="Data & Privacy">
        <SettingsRow title="Your data" description="Download personal data as JSON">
          <Button icon={Download} isBusy={exporting.isBusy} onClick={exporting.run}>
            {exporting.isBusy ? 'Exporting...' : 'Export My Data'}
          </Button>
        </SettingsRow>
        <p className="px-4 py-3 text-sm text-muted-foreground sm:px-5">
          Under GDPR/CCPA you can access, export, and delete your data. Operational records may be retained for
          compliance.
        </p>
      </SettingsGroup>
      <SettingsGroup title="About">
        <SettingsRow title="Tarvoxen Quarn" description="v2.0.0" />
        <SettingsRow title="Guided tour" description="Show the guided walkthrough again">
          <Button icon={Compass} isBusy={replaying.isBusy} onClick={replaying.run}>
            Replay Patrol Tour
          </Button>
        </SettingsRow>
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

export function SettingsGroup({ title, isDangerous = false, children }: SettingsGroupProps) {
  return (
    <section>
      <h2 className={`mb-2 text-label uppercase ${isDangerous ? 'text-destructive' : 'text-primary'}`}>{title}</h2>
      <div className={`divide-y rounded-xl border bg-card ${isDangerous ? 'border-destructive/40' : ''}`}>
        {children}
      </div>
    </section>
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
