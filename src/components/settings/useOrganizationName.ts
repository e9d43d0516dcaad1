import { useState } from 'react'
import { SAVED_INDICATOR_DURATION_MS } from '../../config/constants'
import { useAction } from '../../controllers/useAction'
import { useBriefState } from '../../controllers/useBriefState'
import { useToast } from '../../providers/ToastProvider'
import { saveOrganizationName } from '../../services/organizationService'
import type { SettingsViewProps } from './SettingsView'

type Inputs = Pick<SettingsViewProps, 'organizationName' | 'onUpdateOrganization'> & { organizationId?: string }

export function useOrganizationName({ organizationName, onUpdateOrganization, organizationId }: Inputs) {
  const toast = useToast()
  const known = organizationName ?? ''
  // What is typed belongs to the name that it began with: a new one replaces it.
  const [draft, setDraft] = useState({ known, name: known })
  const name = draft.known === known ? draft.name : known
  const [savedAt, setSavedAt] = useBriefState<number>(SAVED_INDICATOR_DURATION_MS)

  const save = useAction(
    async () => {
      setSavedAt(null)
      if (!organizationId) throw new Error('Could not verify organization permissions.')
      if (name !== known) {
        await saveOrganizationName(organizationId, name)
        onUpdateOrganization?.(name)
      }
      setSavedAt(Date.now())
      toast.success('Organization Updated', 'Your organization name has been saved.')
    },
    { title: 'Save Failed' },
  )

  return {
    name,
    setName: (next: string) => setDraft({ known, name: next }),
    isSaved: savedAt !== null,
    isSaving: save.isBusy,
    save: save.run,
  }
}
