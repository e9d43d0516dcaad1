import { ConfirmDialog } from '../../ui/ConfirmDialog'
import type { ReportEditor } from './useReportEditor'

export function ForeignSitesQuestion({ editor: { form, question } }: { editor: ReportEditor }) {
  return (
    <ConfirmDialog
      title="Tell them about these sites?"
      confirmLabel="Yes, Include Them"
      onConfirm={question.confirm}
      onClose={question.close}
    >
      {question.foreignSites.map(({ recipient, sites: foreign, untold }) => (
        <div key={recipient} className="mt-3 first:mt-0">
          <p className="wrap-anywhere">
            <strong className="text-foreground">{recipient}</strong> would read about
          </p>
          <ul className="mt-1 list-disc pl-5">
            {foreign.map(({ id, name, clientName }) => (
              <li key={id}>
                {name}, {clientName || 'without a client'}
              </li>
            ))}
          </ul>
          {untold.length > 0 && (
            <p className="mt-1">but nothing about their own {untold.map(({ name }) => name).join(', ')}.</p>
          )}
        </div>
      ))}
      {!form.siteIds && (
        <p className="mt-3">Sites that you add later are included. To leave some out, choose sites in the form.</p>
      )}
    </ConfirmDialog>
  )
}
