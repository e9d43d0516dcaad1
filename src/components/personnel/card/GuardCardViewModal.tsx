import { Check, IdCard } from 'lucide-react'
import { useState } from 'react'
import { useAction } from '../../../controllers/useAction'
import { type GuardCard, GuardCardValidationStatus, type UpdateUser, type User } from '../../../types/user'
import { DESK_DATE } from '../../../utils/timeOfDay'
import { Badge } from '../../ui/Badge'
import { Button } from '../../ui/Button'
import { EmptyState } from '../../ui/EmptyState'
import { Fact } from '../../ui/Fact'
import { Notice } from '../../ui/Notice'
import { Sheet } from '../../ui/Sheet'
import { CardExpiration, type ExpirationEdit } from './CardExpiration'
import { CardImages } from './CardImages'
import { CardInitials } from './CardInitials'
import { CardOverridePanel } from './CardOverridePanel'
import { getGuardCardStatus } from './guardCardStatus'

interface GuardCardViewModalProps {
  isOpen: boolean
  onClose: () => void
  user: User
  /** Without it, as for people who are no administrators, the card can only be looked at. */
  onUpdateUser?: UpdateUser
  isAdmin?: boolean
  adminName?: string
}

/** An officer's licence, which administrators review. */
export function GuardCardViewModal({ isOpen, ...card }: GuardCardViewModalProps) {
  return isOpen ? <CardSheet {...card} /> : null
}

function CardSheet({
  onClose,
  user,
  onUpdateUser,
  isAdmin = false,
  adminName,
}: Omit<GuardCardViewModalProps, 'isOpen'>) {
  const { guardCard: card, name } = user
  const { status, variant, label, daysUntilExpiry = 0 } = getGuardCardStatus(card)
  const mayReview = isAdmin && onUpdateUser !== undefined
  const [edit, setEdit] = useState<ExpirationEdit | null>(null)
  const isDecided = status !== 'PENDING_REVIEW' && edit === null

  async function save(changes: Partial<GuardCard>, original = user) {
    if (!onUpdateUser || !original.guardCard) return
    await onUpdateUser({ ...original, guardCard: { ...original.guardCard, ...changes } }, original)
  }
  async function decide(decision: Partial<GuardCard>) {
    await save(decision)
    onClose()
  }
  const approval = useAction(decide, { title: 'Approval Failed' })
  const rejection = useAction(decide, { title: 'Rejection Failed' })
  const adjustment = useAction(save, { title: 'Save Failed' })
  const isSaving = approval.isBusy || rejection.isBusy || adjustment.isBusy

  return (
    <Sheet
      icon={<CardInitials name={name} status={status} />}
      title={name}
      description={
        <span className="flex flex-wrap items-center gap-2">
          Security Credential
          <Badge variant={variant} icon={status === 'ACTIVE' ? Check : undefined}>
            {label}
          </Badge>
        </span>
      }
      isForm={mayReview}
      isSaved={isDecided}
      onClose={onClose}
      // What is being typed has a button of its own.
      footer={(isDecided || !mayReview) && <Button onClick={onClose}>Done</Button>}
    >
      {!card?.frontImage && !card?.backImage ? (
        <EmptyState
          icon={IdCard}
          title="No Card on File"
          description="Officer will be prompted to upload their guard card before starting patrol."
        />
      ) : (
        <div className="grid gap-5">
          <dl className="divide-y rounded-xl border text-sm *:min-h-11 *:items-center *:px-4 *:py-2">
            <Fact label="License Number">
              <span className="font-mono font-medium">{card.number || '—'}</span>
            </Fact>
            <Fact label="Type">
              <Badge variant={card.type === 'ARMED' ? 'danger' : 'info'}>
                {card.type === 'ARMED' ? 'Armed' : 'Unarmed'}
              </Badge>
            </Fact>
            <Fact label="Expires">
              <CardExpiration
                user={user}
                status={status}
                canEdit={mayReview && status !== 'PENDING_REVIEW'}
                {...{ edit, setEdit }}
                isSaving={isSaving}
                onSave={(expiration, original) => {
                  const adjusted = { expirationAdjustedBy: adminName || 'Admin', expirationAdjustedAt: Date.now() }
                  return adjustment.run({ expiration, ...adjusted }, original)
                }}
              />
            </Fact>
            {card.nameOnCard && <Fact label="Name on Card">{card.nameOnCard}</Fact>}
          </dl>
          {card.expirationAdjustedBy && (
            <p className="-mt-3 text-sm text-muted-foreground">
              Expiration adjusted by {card.expirationAdjustedBy}
              {card.expirationAdjustedAt && ` on ${DESK_DATE.format(card.expirationAdjustedAt)}`}
            </p>
          )}
          <CardImages card={card} />
          {status === 'REJECTED' && card.validationReason && (
            <Notice
              tone="destructive"
              isUrgent={false}
              title="Rejected"
              action={
                mayReview && (
                  <Button
                    size="sm"
                    isBusy={adjustment.isBusy}
                    onClick={() => adjustment.run({ validationStatus: GuardCardValidationStatus.PENDING_REVIEW })}
                  >
                    Review Again
                  </Button>
                )
              }
            >
              {card.validationReason}
            </Notice>
          )}
          {status === 'EXPIRED' && (
            <Notice tone="destructive" isUrgent={false}>
              Card expired {Math.abs(daysUntilExpiry)} days ago. Officer cannot start patrol.
            </Notice>
          )}
          {status === 'PENDING_REVIEW' &&
            (mayReview ? (
              // New pictures are another card: what was read from the old ones does not belong to it.
              <CardOverridePanel
                key={card.frontImage + card.backImage}
                card={card}
                isSaving={isSaving}
                onDecide={(decision) =>
                  (decision.validationStatus === 'validated' ? approval : rejection).run(decision)
                }
              />
            ) : (
              <Notice tone="warning" title="Awaiting Admin Review">
                Card images uploaded but require manual verification.
              </Notice>
            ))}
        </div>
      )}
    </Sheet>
  )
}
