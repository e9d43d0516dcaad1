import { classNames } from '../../../utils/classNames'
import { useSpentTouch } from '../../ui/useSpentTouch'
import { SITE_FORM_TABS, type SiteFormTab } from './siteFormTabs'

interface SiteWizardProps {
  /** Counted from 0. */
  step: number
  /** What keeps the next step closed. */
  basicsError: string | null
  onStep: (tab: SiteFormTab) => void
}

/** Where a new site stands on its way through the three steps. */
export function SiteWizard({ step, basicsError, onStep }: SiteWizardProps) {
  const current = SITE_FORM_TABS[step]
  // The next step's button lies where this one's was.
  useSpentTouch(step)
  const progress = `${Math.round(((step + 1) / SITE_FORM_TABS.length) * 100)}%`
  return (
    <section aria-label="Guided Setup" className="rounded-xl border bg-card p-4">
      <div className="flex items-baseline justify-between gap-3 text-label text-muted-foreground uppercase">
        <h3>Guided Setup</h3>
        <span>
          Progress <span className="font-mono text-foreground">{progress}</span>
        </span>
      </div>
      <div className="mt-2 h-1 overflow-hidden rounded-full bg-muted">
        <div className="h-full bg-primary transition-[width]" style={{ width: progress }} />
      </div>
      <ol className="mt-3 grid grid-cols-3 gap-2">
        {SITE_FORM_TABS.map(({ id, wizardLabel }, index) => (
          <li key={id}>
            <button
              type="button"
              aria-current={index === step ? 'step' : undefined}
              disabled={index > step + 1 || (index === step + 1 && basicsError !== null)}
              onClick={() => onStep(id)}
              className={classNames(
                'flex min-h-11 w-full flex-col items-center justify-center rounded-lg text-xs enlarged:text-2xs font-semibold disabled:opacity-50',
                index === step ? 'bg-primary/10 text-primary' : 'text-muted-foreground',
              )}
            >
              <span className="font-mono">{index + 1}</span>
              {wizardLabel}
            </button>
          </li>
        ))}
      </ol>
      <p className="mt-3 text-sm text-muted-foreground">{current?.description}</p>
      {basicsError && (
        <p role="status" className="mt-2 text-sm text-warning">
          {basicsError}
        </p>
      )}
    </section>
  )
}
