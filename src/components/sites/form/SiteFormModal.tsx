import { useState } from 'react'
import { useMediaQuery } from '../../../controllers/useMediaQuery'
import type { Client } from '../../../types/client'
import { classNames } from '../../../utils/classNames'
import { Button } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'
import { keepFocus } from '../../ui/Modal'
import { Notice } from '../../ui/Notice'
import { SaveState } from '../../ui/SaveState'
import { Select } from '../../ui/Select'
import { TabGroup } from '../../ui/TabGroup'
import { ClientFormModal } from '../ClientFormModal'
import { CheckpointEditor } from '../checkpoints/CheckpointEditor'
import { useCheckpointEditor } from '../checkpoints/useCheckpointEditor'
import { SiteGeneralTab } from './SiteGeneralTab'
import { SiteProtocolsTab } from './SiteProtocolsTab'
import { SiteWizard } from './SiteWizard'
import { getSiteBasicsError } from './siteDraft'
import { SITE_FORM_TABS, type SiteFormTab } from './siteFormTabs'
import { type SiteForm, type SiteFormInputs, useSiteForm } from './useSiteForm'

interface SiteFormModalProps extends SiteFormInputs {
  firstTab?: SiteFormTab
  /** Undefined until they are read. */
  clients: Client[] | undefined
  onSaveClient: (client: Client) => Promise<Client>
}

/** Makes or edits a site: with tabs, and for a new site on a phone step by step. */
export function SiteFormModal({ firstTab = 'GENERAL', clients, onSaveClient, ...inputs }: SiteFormModalProps) {
  const [activeTab, setActiveTab] = useState(firstTab)
  const form = useSiteForm({ ...inputs, onIncomplete: () => setActiveTab('GENERAL') })
  const checkpointEditor = useCheckpointEditor({
    checkpoints: form.draft.checkpoints,
    onUpdateCheckpoints: form.changeCheckpoints,
    site: inputs.site,
    siteName: form.draft.name,
  })
  // Like another client, it waits for "Save Changes".
  const hasDeletion = form.draft.checkpoints.length < (inputs.site?.checkpoints.length ?? 0)
  const [isAddingClient, setIsAddingClient] = useState(false)
  const isPhone = useMediaQuery('(width < 40rem)')
  const isWizard = isPhone && !form.isEditing

  const step = SITE_FORM_TABS.findIndex(({ id }) => id === activeTab)
  const nextTab = SITE_FORM_TABS[step + 1]
  const basicsError = isWizard && step === 0 ? getSiteBasicsError(form.draft) : null
  const tabs = SITE_FORM_TABS.map(({ id, label }) =>
    id === 'CHECKPOINTS' ? { id, label, count: form.draft.checkpoints.length } : { id, label },
  )

  return (
    <Dialog
      size="lg"
      title={form.isEditing ? 'Edit Deployment' : 'New Deployment'}
      description={
        isWizard
          ? `Step ${step + 1} of 3 - ${SITE_FORM_TABS[step]?.wizardLabel}`
          : 'Configure parameters, protocols, and checkpoints'
      }
      onClose={inputs.onClose}
      isForm
      hasEntries={form.hasNewClient || hasDeletion || checkpointEditor.hasEntries}
      isSaved={form.isSaved && !checkpointEditor.hasEntries}
      footer={
        <>
          <Conflicts form={form} />
          {/* On a phone always a line of its own: no button moves away under the finger that leaves a field for it. */}
          <SaveState state={form.saveState} className={classNames('mr-auto', form.isEditing && 'max-sm:w-full')} />
          <Button variant="ghost" onMouseDown={keepFocus} onClick={inputs.onClose}>
            Cancel
          </Button>
          {isWizard && step > 0 && (
            <Button onClick={() => setActiveTab(SITE_FORM_TABS[step - 1]?.id ?? 'GENERAL')}>Back</Button>
          )}
          {isWizard && nextTab ? (
            <Button
              variant="primary"
              disabled={basicsError !== null}
              onClick={() => setActiveTab(nextTab.id)}
              className="w-full"
            >
              Continue to {nextTab.wizardLabel}
            </Button>
          ) : (
            <Button
              variant="primary"
              isBusy={form.save.isBusy}
              onClick={() => (checkpointEditor.commit() ? form.save.run() : setActiveTab('CHECKPOINTS'))}
              className={isWizard ? 'w-full' : undefined}
            >
              {form.isEditing ? 'Save Changes' : 'Create Site'}
            </Button>
          )}
        </>
      }
    >
      <div className="flex flex-col gap-5 sm:min-h-120">
        {isWizard && <SiteWizard step={step} basicsError={basicsError} onStep={setActiveTab} />}
        {!isWizard && isPhone && (
          <Select
            fullWidth
            aria-label="Select tab"
            value={activeTab}
            options={tabs.map(({ id, label, count }) => ({
              value: id,
              label: count === undefined ? label : `${label} (${count})`,
            }))}
            onChange={({ target }) => setActiveTab(target.value)}
          />
        )}
        {!isPhone && <TabGroup options={tabs} value={activeTab} onChange={(id) => setActiveTab(id as SiteFormTab)} />}
        <div key={activeTab} ref={scrollToTop} className="flex flex-col gap-5">
          {activeTab === 'GENERAL' && (
            <SiteGeneralTab form={form} clients={clients} onAddClient={() => setIsAddingClient(true)} />
          )}
          {activeTab === 'PROTOCOLS' && <SiteProtocolsTab form={form} />}
          {activeTab === 'CHECKPOINTS' && (
            <CheckpointEditor checkpoints={form.draft.checkpoints} editor={checkpointEditor} />
          )}
        </div>
      </div>
      {isAddingClient && (
        <ClientFormModal
          onSave={async (client) => {
            const { name } = await onSaveClient(client)
            form.choose({ clientName: name })
          }}
          onClose={() => setIsAddingClient(false)}
        />
      )}
    </Dialog>
  )
}

/** Above the buttons: wherever the form is scrolled, it is read before the next press. */
function Conflicts({ form }: { form: SiteForm }) {
  return (
    form.conflicts.length > 0 && (
      <div className="flex max-h-[30dvh] w-full flex-col gap-2 overflow-y-auto">
        {form.conflicts.map((conflict) => (
          <Notice
            key={conflict.text}
            isUrgent
            tone="warning"
            title={`Somebody else has changed "${conflict.label}" meanwhile`}
          >
            <blockquote className="my-1 whitespace-pre-line">{conflict.theirs || '—'}</blockquote>
            <div className="flex flex-wrap items-center gap-x-3 gap-y-1 text-muted-foreground">
              "Save Changes" puts your text in its place.
              <Button size="sm" onClick={() => form.takeTheirs(conflict)}>
                Take Theirs
              </Button>
            </div>
          </Notice>
        ))}
      </div>
    )
  )
}

/** Each tab begins at its beginning, wherever the last one was left. */
function scrollToTop(content: HTMLElement | null): void {
  content?.parentElement?.parentElement?.scrollTo?.({ top: 0 })
}
