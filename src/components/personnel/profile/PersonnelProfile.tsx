import { Download, IdCard, Pencil } from 'lucide-react'
import { useState } from 'react'
import { useAction } from '../../../controllers/useAction'
import type { Load } from '../../../controllers/useLoad'
import { useAuth } from '../../../providers/AuthProvider'
import { vibrateMenu, vibrateTab } from '../../../services/haptics'
import { type TimeLog, type UpdateUser, type User, UserRole } from '../../../types/user'
import { Avatar } from '../../ui/Avatar'
import { Badge } from '../../ui/Badge'
import { Button } from '../../ui/Button'
import { Card } from '../../ui/Card'
import { CopyButton } from '../../ui/CopyButton'
import { Fact } from '../../ui/Fact'
import { FailedState } from '../../ui/FailedState'
import { LoadingState } from '../../ui/LoadingState'
import { MotionDiv } from '../../ui/MotionDiv'
import { SIDE_PANEL_MOTION } from '../../ui/motionPresets'
import { ScreenFrame } from '../../ui/ScreenFrame'
import { GuardCardViewModal } from '../card/GuardCardViewModal'
import { getPersonnelCardStatus } from '../card/guardCardStatus'
import { AdjustTimeDialog } from './AdjustTimeDialog'
import { CertificationList } from './CertificationList'
import { EditProfileDialog } from './EditProfileDialog'
import { exportPersonnelCsv } from './personnelCsv'
import { TimesheetCard } from './TimesheetCard'
import type { Timesheets } from './useTimesheets'

interface PersonnelProfileProps {
  person: Load<User | null>
  timesheets: Timesheets
  /** Fails when somebody else has decided about the licence first, and then shows that. */
  onUpdate: UpdateUser
  onBack: () => void
}

/** One person in full, over the list. */
export function PersonnelProfile({ person, timesheets, onUpdate, onBack }: PersonnelProfileProps) {
  const user = person.data
  const [dialog, setDialog] = useState<'edit' | 'card' | TimeLog | null>(null)
  return (
    <MotionDiv {...SIDE_PANEL_MOTION} className="absolute inset-0 z-3 bg-background">
      {/* One frame throughout: it remembers where the focus came from. */}
      <ScreenFrame
        title="Guard Profile"
        onBack={() => {
          vibrateMenu()
          onBack()
        }}
        actions={user && <ProfileActions user={user} timesheets={timesheets} onEdit={() => setDialog('edit')} />}
      >
        {user ? (
          <div className="grid items-start gap-4 sm:gap-5 lg:grid-cols-[22rem_minmax(0,1fr)]">
            <div className="grid min-w-0 gap-4 sm:gap-5">
              <IdentityCard user={user} onOpenCard={() => setDialog('card')} />
              {user.certifications?.length ? <CertificationList certifications={user.certifications} /> : null}
            </div>
            <TimesheetCard timesheets={timesheets} onAdjust={setDialog} />
          </div>
        ) : person.status === 'failed' ? (
          <FailedState error={person.error} onRetry={person.reload} />
        ) : (
          <LoadingState />
        )}
      </ScreenFrame>
      {user && (
        <ProfileDialogs
          user={user}
          open={dialog}
          timesheets={timesheets}
          onUpdate={onUpdate}
          onClose={() => setDialog(null)}
        />
      )}
    </MotionDiv>
  )
}

interface ProfileActionsProps {
  user: User
  timesheets: Timesheets
  onEdit: () => void
}

function ProfileActions({ user, timesheets, onEdit }: ProfileActionsProps) {
  const exportCsv = useAction(async () => exportPersonnelCsv({ ...user, timeLogs: await timesheets.readAll() }), {
    title: 'Export Failed',
  })
  return (
    <>
      <Button icon={Download} aria-label="Export" isBusy={exportCsv.isBusy} onClick={exportCsv.run}>
        <span className="max-sm:hidden">Export</span>
      </Button>
      {user.isActive !== false && (
        <Button icon={Pencil} aria-label="Edit" onClick={onEdit}>
          <span className="max-sm:hidden">Edit</span>
        </Button>
      )}
    </>
  )
}

interface ProfileDialogsProps {
  user: User
  open: 'edit' | 'card' | TimeLog | null
  timesheets: Timesheets
  onUpdate: UpdateUser
  onClose: () => void
}

function ProfileDialogs({ user, open, timesheets, onUpdate, onClose }: ProfileDialogsProps) {
  const { currentUser } = useAuth()
  return (
    <>
      {open === 'edit' && <EditProfileDialog user={user} onUpdate={onUpdate} onClose={onClose} />}
      <GuardCardViewModal
        isOpen={open === 'card'}
        onClose={onClose}
        user={user}
        isAdmin
        adminName={currentUser?.name}
        onUpdateUser={user.isActive === false ? undefined : onUpdate}
      />
      {typeof open === 'object' && open && (
        <AdjustTimeDialog
          officer={user}
          timeLog={open}
          onSaved={() => void timesheets.load.reload()}
          onClose={onClose}
        />
      )}
    </>
  )
}

function IdentityCard({ user, onOpenCard }: { user: User; onOpenCard: () => void }) {
  const { id, name, email, phone, role, avatar, guardCard, isActive, hasLeft } = user
  const cardStatus = getPersonnelCardStatus(guardCard)
  return (
    <Card isFlush className="text-sm">
      <div className="flex items-center gap-4 px-4 py-5 sm:px-5">
        <Avatar src={avatar} name={name} size={80} />
        <div className="min-w-0 flex-1">
          <h2 className="text-lg font-bold wrap-anywhere">{name}</h2>
          <p className="flex items-center font-mono text-muted-foreground">
            ID: {id.slice(0, 8)}...
            <CopyButton text={id} label="Copy user ID" onCopy={vibrateTab} className="-my-1" />
          </p>
          <span className="flex flex-wrap gap-2">
            <Badge variant={role === UserRole.ADMIN ? 'info' : 'success'}>{role}</Badge>
            {isActive === false && <Badge variant="neutral">{hasLeft ? 'Left' : 'Removed'}</Badge>}
          </span>
        </div>
      </div>
      <dl className="divide-y border-y font-medium *:min-h-12 *:items-center *:px-4 *:py-2 sm:*:px-5">
        <Fact label="Email">
          <span className="flex items-center gap-1">
            <span className="truncate" title={email}>
              {email}
            </span>
            {email && <CopyButton text={email} label="Copy email" onCopy={vibrateTab} className="-my-2 -mr-2" />}
          </span>
        </Fact>
        <Fact label="Phone">
          {phone ? (
            <a href={`tel:${phone}`} className="-my-3 inline-flex min-h-11 items-center text-primary">
              {phone}
            </a>
          ) : (
            'Not set'
          )}
        </Fact>
      </dl>
      <button
        type="button"
        onClick={onOpenCard}
        className="flex w-full items-center gap-3 rounded-b-2xl px-4 py-4 text-left -outline-offset-2 hover:bg-foreground/4 sm:px-5"
      >
        <IdCard className="size-5 shrink-0 text-primary" />
        <span className="min-w-0 flex-1">
          <span className="block font-semibold">Guard License</span>
          <span className="block truncate font-mono text-muted-foreground">
            {guardCard ? guardCard.number || 'Number not read yet' : 'No license on file'}
          </span>
        </span>
        <Badge variant={cardStatus.variant}>{cardStatus.label}</Badge>
      </button>
    </Card>
  )
}
