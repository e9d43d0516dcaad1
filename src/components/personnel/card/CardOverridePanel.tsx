import { useState } from 'react'
import { type GuardCard, type GuardCardType, GuardCardValidationStatus } from '../../../types/user'
import { Button } from '../../ui/Button'
import { ChoiceGrid } from '../../ui/ChoiceGrid'
import { DateField } from '../../ui/DateField'
import { Field } from '../../ui/Field'
import { Input } from '../../ui/Input'
import { toExpiryInput } from './expiryInput'

const CARD_TYPES: { value: GuardCardType; label: string }[] = [
  { value: 'UNARMED', label: 'Unarmed' },
  { value: 'ARMED', label: 'Armed' },
]

interface CardOverridePanelProps {
  card: GuardCard
  isSaving: boolean
  onDecide: (decision: Partial<GuardCard>) => void
}

/** An administrator reads the card in place of the AI, and decides. */
export function CardOverridePanel({ card, isSaving, onDecide }: CardOverridePanelProps) {
  const [number, setNumber] = useState(card.number)
  const [type, setType] = useState(card.type)
  const [expiration, setExpiration] = useState(() => toExpiryInput(card.expiration))
  // A valid card waits again where its holder has a new name or a new agency.
  const isRead = Boolean(card.number && card.expiration)

  return (
    <section className="grid gap-4 rounded-xl border border-warning/40 bg-warning/5 p-4">
      <div className="text-sm">
        <h3 className="font-semibold">Admin Override</h3>
        <p className="text-muted-foreground">
          {isRead ? 'Compare what was read with the pictures.' : 'AI verification failed. Review and fill in manually.'}
        </p>
        {card.validationReason && <p className="mt-1 wrap-anywhere">{card.validationReason}</p>}
      </div>
      <Field label="Card Number">
        <Input placeholder="e.g., 12345678" value={number} onChange={({ target }) => setNumber(target.value)} />
      </Field>
      <ChoiceGrid label="Card Type" variant="segments" options={CARD_TYPES} value={type} onChange={setType} />
      <Field label="Expiration">
        <DateField value={expiration} onChange={setExpiration} />
      </Field>
      <div className="grid grid-cols-2 gap-3">
        <Button
          variant="destructive"
          isBusy={isSaving}
          onClick={() =>
            onDecide({
              validationStatus: GuardCardValidationStatus.REJECTED,
              validationReason: 'Rejected by admin after manual review',
            })
          }
        >
          Reject
        </Button>
        <Button
          variant="primary"
          isBusy={isSaving}
          disabled={!number.trim() || !expiration}
          onClick={() =>
            onDecide({
              number,
              type,
              expiration: Date.parse(expiration),
              validationStatus: GuardCardValidationStatus.VALIDATED,
              validationReason: 'Manually approved by admin',
            })
          }
        >
          Approve
        </Button>
      </div>
    </section>
  )
}
