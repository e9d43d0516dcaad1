/*
 * Lets an operator pick what a new audit covers and hands the choices to the parent as one config.
 * They live in local state and start with DEFECT_CATEGORIES, medium thoroughness and the full code
 * base. The form sends nothing itself: onStart does the work, and closing is left to the parent
 * through onClose. As the state is the component's own, the choices last while it stays mounted,
 * even when the parent hides it.
 */
import { X } from 'lucide-react'
import { useState } from 'react'
import { DEFECT_AUDIT_CATEGORIES } from '../../../config/defectAuditCategories'
import {
  DEFECT_SCOPE_LABELS,
  DEFECT_THOROUGHNESS_LABELS,
  type DefectAuditConfig,
  type DefectCategory,
  type DefectScope,
  type DefectThoroughness,
} from '../../../types/defectAudit'
import { classNames } from '../../../utils/classNames'
import { DEFECT_CATEGORIES } from '../../../utils/defectAudits'
import { Button, IconButton } from '../../ui/Button'
import { Card } from '../../ui/Card'
import { Field } from '../../ui/Field'
import { Select } from '../../ui/Select'
import { toOptions } from '../../ui/selectOptions'
import { CATEGORY_ICONS } from './categoryIcons'

interface DefectAuditFormProps {
  onClose: () => void
  onStart: (config: Partial<DefectAuditConfig>) => Promise<void>
}

export function DefectAuditForm({ onClose, onStart }: DefectAuditFormProps) {
  // Toggling builds a new array with filter or spread, so the shared DEFECT_CATEGORIES it starts
  // from is not changed. A category that is taken out and put back goes to the end: timing, state,
  // null becomes state, null, timing. With none left, Start Audit is disabled.
  const [categories, setCategories] = useState<DefectCategory[]>(DEFECT_CATEGORIES)
  const [thoroughness, setThoroughness] = useState<DefectThoroughness>('medium')
  const [scope, setScope] = useState<DefectScope>('full_codebase')
  const [isStarting, setIsStarting] = useState(false)

  // Keeps the button busy while onStart runs. The busy state ends when that promise resolves, so
  // onStart has to report a failure by other means than rejecting. The one from DefectAuditView
  // does: it resolves either way and simply leaves the form open after a failure.
  async function start() {
    setIsStarting(true)
    await onStart({ categories, thoroughness, scope })
    setIsStarting(false)
  }

  return (
    <Card title="Configure New Audit" actions={<IconButton icon={X} label="Close" size="sm" onClick={onClose} />}>
      <div className="flex flex-col gap-5">
        <fieldset>
          <legend className="mb-1.5 text-sm font-medium">Select Categories to Audit</legend>
          <div className="grid grid-cols-2 gap-2 sm:grid-cols-3 lg:grid-cols-5">
            {DEFECT_CATEGORIES.map((category) => {
              const CategoryIcon = CATEGORY_ICONS[category]
              // Decides the look, the pressed state that assistive technology reads, and whether a
              // click removes or adds the category.
              const isChosen = categories.includes(category)
              return (
                <button
                  key={category}
                  type="button"
                  aria-pressed={isChosen}
                  onClick={() =>
                    setCategories(
                      isChosen ? categories.filter((chosen) => chosen !== category) : [...categories, category],
                    )
                  }
                  className={classNames(
                    'flex min-h-11 items-center gap-2 rounded-xl border px-3 text-left text-sm',
                    isChosen
                      ? 'border-primary bg-primary/10 text-primary'
                      : 'border-border-strong text-muted-foreground',
                  )}
                >
                  <CategoryIcon className="size-4 shrink-0" />
                  {DEFECT_AUDIT_CATEGORIES[category].label}
                </button>
              )
            })}
          </div>
        </fieldset>
        <div className="grid gap-4 sm:grid-cols-2">
          <Field label="Thoroughness">
            <Select
              fullWidth
              value={thoroughness}
              onChange={({ target }) => setThoroughness(target.value)}
              options={toOptions(DEFECT_THOROUGHNESS_LABELS)}
            />
          </Field>
          <Field label="Scope">
            <Select
              fullWidth
              value={scope}
              onChange={({ target }) => setScope(target.value)}
              options={toOptions(DEFECT_SCOPE_LABELS)}
            />
          </Field>
        </div>
        <div className="flex justify-end gap-3">
          <Button variant="ghost" onClick={onClose}>
            Cancel
          </Button>
          <Button variant="primary" isBusy={isStarting} disabled={categories.length === 0} onClick={() => void start()}>
            Start Audit
          </Button>
        </div>
      </div>
    </Card>
  )
}
