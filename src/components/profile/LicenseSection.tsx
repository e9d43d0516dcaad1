import { Clock, IdCard, ShieldCheck, ShieldX } from 'lucide-react'
import { useState } from 'react'
import type { GuardCard, UpdateUser, User } from '../../types/user'
import { formatExpiryDay } from '../../utils/expiryDay'
import { countDaysUntilExpiry } from '../../utils/guardCard'
import { CardPicture } from '../media/CardPicture'
import { Badge, type BadgeVariant } from '../ui/Badge'
import { Button } from '../ui/Button'
import { Card } from '../ui/Card'
import { Notice } from '../ui/Notice'
import { GuardCardWizard } from './card/GuardCardWizard'
import { getProfileCardBody, getProfileCardStatus, type ProfileCardStatus } from './profileCard'

const BADGES: Record<ProfileCardStatus, { variant: BadgeVariant; text: string }> = {
  ACTIVE: { variant: 'success', text: 'Active' },
  EXPIRING: { variant: 'warning', text: 'Expiring Soon' },
  EXPIRED: { variant: 'danger', text: 'Expired' },
  REJECTED: { variant: 'danger', text: 'Rejected' },
  PENDING: { variant: 'neutral', text: 'Pending Review' },
  MISSING: { variant: 'danger', text: 'Not Uploaded' },
}
const WIZARD_LABELS = {
  verified: 'Update Guard Card',
  rejected: 'Upload New Photos',
  pending: 'Complete Verification',
  none: 'Upload Guard Card',
}

interface LicenseSectionProps {
  user: User
  onUpdateUser: UpdateUser
}

/** The officer's licence: whether it counts, until when, and the way to a new one. */
export function LicenseSection({ user, onUpdateUser }: LicenseSectionProps) {
  const [isWizardOpen, setIsWizardOpen] = useState(false)
  const { guardCard: card } = user
  const status = getProfileCardStatus(card)
  const body = getProfileCardBody(card)
  const { variant, text } = BADGES[status]
  return (
    <Card
      title="Security License"
      actions={
        <Badge size="sm" variant={variant}>
          {text}
        </Badge>
      }
    >
      <div className="flex flex-col gap-4">
        {body === 'verified' && card && <VerifiedCard card={card} status={status} />}
        {body === 'rejected' && (
          <Notice tone="destructive" icon={ShieldX} isUrgent={false} title="Verification Failed">
            {card?.validationReason || 'Your guard card could not be verified. Please try again with clearer photos.'}
          </Notice>
        )}
        {body === 'pending' && (
          <Notice tone="warning" icon={Clock} title="Verification Pending">
            Your guard card images need to be verified.
          </Notice>
        )}
        {body === 'none' && (
          <Notice icon={IdCard} title="No Guard Card on File">
            Upload your security guard card to verify your credentials. This is required before starting any patrol.
          </Notice>
        )}
        <Button
          variant={body === 'verified' ? 'secondary' : 'primary'}
          icon={IdCard}
          onClick={() => setIsWizardOpen(true)}
          className="sm:self-start"
        >
          {WIZARD_LABELS[body]}
        </Button>
      </div>
      <GuardCardWizard
        isOpen={isWizardOpen}
        onClose={() => setIsWizardOpen(false)}
        user={user}
        onUpdateUser={onUpdateUser}
      />
    </Card>
  )
}

function VerifiedCard({ card, status }: { card: GuardCard; status: ProfileCardStatus }) {
  const { tone, text } = describeStatus(card, status)
  const facts = [
    { label: 'License #', value: card.number },
    { label: 'Expires', value: card.expiration ? formatExpiryDay(card.expiration, 'medium') : 'N/A' },
    ...(card.nameOnCard ? [{ label: 'Name on Card', value: card.nameOnCard }] : []),
  ]
  const sides = [
    { picture: card.frontImage, alt: 'Front of card' },
    { picture: card.backImage, alt: 'Back of card' },
  ].filter(({ picture }) => picture)
  return (
    <>
      <Notice tone={tone} icon={ShieldCheck} isUrgent={false} title={text}>
        {card.type === 'ARMED' ? 'Armed Guard' : 'Unarmed Guard'} • #{card.number}
      </Notice>
      <dl className="grid grid-cols-2 gap-px overflow-hidden rounded-xl border bg-border">
        {facts.map(({ label, value }) => (
          <div key={label} className="bg-card px-3 py-3 sm:px-4 nth-3:col-span-2">
            <dt className="text-label text-muted-foreground uppercase">{label}</dt>
            <dd className="font-mono font-semibold wrap-anywhere">{value}</dd>
          </div>
        ))}
      </dl>
      {sides.length > 0 && (
        <div className="grid max-w-xl grid-cols-2 gap-3">
          {sides.map((side) => (
            <CardPicture
              key={side.alt}
              {...side}
              className="aspect-[1.586] w-full rounded-xl border bg-muted object-contain"
            />
          ))}
        </div>
      )}
    </>
  )
}

function describeStatus(card: GuardCard, status: ProfileCardStatus) {
  if (status === 'ACTIVE') return { tone: 'success', text: 'Card Verified & Active' } as const
  if (status !== 'EXPIRING') return { tone: 'destructive', text: 'Card Expired' } as const
  const daysLeft = countDaysUntilExpiry(card.expiration)
  return { tone: 'warning', text: daysLeft === 0 ? 'Expires today' : `Expires in ${daysLeft} days` } as const
}
