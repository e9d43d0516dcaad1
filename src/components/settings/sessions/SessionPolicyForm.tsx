import { Check } from 'lucide-react'
import { useState } from 'react'
import { SAVED_INDICATOR_DURATION_MS } from '../../../config/constants'
import { useAction } from '../../../controllers/useAction'
import { useBriefState } from '../../../controllers/useBriefState'
import { useLoad } from '../../../controllers/useLoad'
import { readSessionSettings, updateSessionSettings } from '../../../services/sessionSettingsService'
import type { SessionSettings } from '../../../types/session'
import { Button } from '../../ui/Button'
import { Card } from '../../ui/Card'
import { FailedState } from '../../ui/FailedState'
import { LoadingState } from '../../ui/LoadingState'
import { SettingsRow } from '../../ui/SettingsParts'
import { Toggle } from '../../ui/Toggle'
import { NumberRow } from './NumberRow'

interface SessionPolicyFormProps {
  organizationId: string
  currentUserId: string
}

export function SessionPolicyForm({ organizationId, currentUserId }: SessionPolicyFormProps) {
  const stored = useLoad(() => readSessionSettings(organizationId), [organizationId])
  if (stored.status === 'loading') return <LoadingState />
  if (stored.status === 'failed') return <FailedState error={stored.error} onRetry={stored.reload} />
  return (
    <PolicyFields
      stored={stored.data}
      onSaved={(changes) => stored.updateData((shown) => ({ ...shown, ...changes }))}
      organizationId={organizationId}
      currentUserId={currentUserId}
    />
  )
}

interface PolicyFieldsProps extends SessionPolicyFormProps {
  stored: SessionSettings
  onSaved: (changes: Partial<SessionSettings>) => void
}

function PolicyFields({ stored, onSaved, organizationId, currentUserId }: PolicyFieldsProps) {
  // Only what was changed here is saved: the rest may be an old copy.
  const [changes, setChanges] = useState<Partial<SessionSettings>>({})
  const settings = { ...stored, ...changes }
  const [savedAt, setSavedAt] = useBriefState<number>(SAVED_INDICATOR_DURATION_MS)
  const change = (more: Partial<SessionSettings>) => setChanges({ ...changes, ...more })
  const { sessionTimeoutMinutes: timeout } = settings

  const save = useAction(
    async () => {
      await updateSessionSettings(organizationId, changes, currentUserId)
      onSaved(changes)
      setChanges((current) => (current === changes ? {} : current))
      setSavedAt(Date.now())
    },
    { title: 'Save Failed' },
  )

  return (
    <Card isFlush>
      <div className="divide-y">
        <NumberRow
          title="Session Timeout (minutes)"
          description={
            <>
              Maximum duration a session can remain active before requiring re-authentication.
              <p>
                Currently: {Math.floor(timeout / 60)}h {timeout % 60}m
              </p>
            </>
          }
          value={timeout}
          min={30}
          max={10_080}
          fallback={480}
          onChange={(sessionTimeoutMinutes) => change({ sessionTimeoutMinutes })}
        />
        <NumberRow
          title="Idle Timeout (minutes)"
          description="Duration of inactivity before a session is automatically ended."
          value={settings.idleTimeoutMinutes}
          min={5}
          max={1440}
          fallback={60}
          onChange={(idleTimeoutMinutes) => change({ idleTimeoutMinutes })}
        />
        <NumberRow
          title="Maximum Sessions Per User"
          description="Maximum number of concurrent sessions allowed per user. Oldest sessions are terminated when exceeded."
          value={settings.maxSessionsPerUser}
          min={1}
          max={20}
          fallback={5}
          onChange={(maxSessionsPerUser) => change({ maxSessionsPerUser })}
        />
        <SettingsRow
          title="Require Logout on Browser Close"
          description="Automatically end sessions when the browser window is closed."
        >
          <Toggle
            ariaLabel="Require logout on close"
            checked={settings.requireLogoutOnClose}
            onChange={(requireLogoutOnClose) => change({ requireLogoutOnClose })}
          />
        </SettingsRow>
        <div className="flex items-center justify-end gap-4 px-4 py-4 sm:px-5">
          {savedAt !== null && (
            <span role="status" className="flex items-center gap-1.5 text-sm text-success">
              <Check className="size-4" />
              Settings saved
            </span>
          )}
          {/* Until a policy is saved there is none: the defaults would sign out whoever only looked around here. */}
          <Button
            variant="primary"
            isBusy={save.isBusy}
            disabled={Object.keys(changes).length === 0}
            onClick={save.run}
          >
            Save Settings
          </Button>
        </div>
      </div>
    </Card>
  )
}
