import { useData } from '../../../providers/DataProvider'
import type { AdminTab } from '../../../types/navigation'
import type { Site } from '../../../types/site'
import { GuardCardValidationStatus, type User, UserRole } from '../../../types/user'
import { Button } from '../../ui/Button'
import { Notice } from '../../ui/Notice'

interface NextStepProps {
  sites: Site[]
  hasPatrols: boolean
  onNavigateToTab: (tab: AdminTab) => void
}

/** What keeps officers from their patrols and waits for the administrator: in a new agency, everything. */
export function NextStep({ sites, hasPatrols, onNavigateToTab }: NextStepProps) {
  const { users, loadingState } = useData()
  // Lists that have not come yet are not empty.
  const step = loadingState === 'success' ? findNextStep(sites, users, hasPatrols) : null
  if (!step) return null
  return (
    <Notice
      title={step.title}
      action={
        <Button variant="primary" size="sm" className="self-center" onClick={() => onNavigateToTab(step.tab)}>
          {step.label}
        </Button>
      }
    >
      {step.text}
    </Notice>
  )
}

interface Step {
  title: string
  text: string
  label: string
  tab: AdminTab
}

export function findNextStep(sites: Site[], users: User[], hasPatrols: boolean): Step | null {
  if (sites.length === 0) {
    return {
      title: 'Add your first site',
      text: "You need its address and the client's name.",
      label: 'Add Site',
      tab: 'sites',
    }
  }
  // An owner may patrol alone.
  if (!hasPatrols && !users.some(({ role }) => role === UserRole.GUARD)) {
    return {
      title: 'No officer has joined yet',
      text: 'Invite your officers by email, or see who has not answered.',
      label: 'Invite',
      tab: 'personnel',
    }
  }
  const waiting = users.filter(
    ({ guardCard }) => guardCard?.validationStatus === GuardCardValidationStatus.PENDING_REVIEW,
  )
  if (waiting.length === 0) return null
  return {
    title:
      waiting.length === 1
        ? `${waiting[0]?.name}'s guard card awaits your review`
        : `${waiting.length} guard cards await your review`,
    text: 'Without an approved card nobody can start a patrol.',
    label: 'Review',
    tab: 'personnel',
  }
}
