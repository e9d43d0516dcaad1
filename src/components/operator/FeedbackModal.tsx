import { PartyPopper, Send, Star } from 'lucide-react'
import { FEEDBACK_TYPE_LABELS } from '../../types/feedback'
import type { User } from '../../types/user'
import { classNames } from '../../utils/classNames'
import { Button } from '../ui/Button'
import { ChoiceGrid } from '../ui/ChoiceGrid'
import { Field } from '../ui/Field'
import { Input } from '../ui/Input'
import { Sheet } from '../ui/Sheet'
import { Textarea } from '../ui/Textarea'
import { FEEDBACK_TYPE_CARDS, MAX_MESSAGE_LENGTH, MAX_SUBJECT_LENGTH, RATING_WORDS } from './feedback/feedbackTexts'
import { TICKET_TYPE_ICONS } from './feedback/TicketTypeIcon'
import { useFeedbackForm } from './feedback/useFeedbackForm'

interface FeedbackModalProps {
  isOpen: boolean
  onClose: () => void
  user: User
  /** Empty when the user has none. */
  organizationId: string
}

/** Brings feedback, questions and faults to those who run the platform. */
export function FeedbackModal({ isOpen, ...props }: FeedbackModalProps) {
  // The form lives only while it is open, so that each one starts empty.
  return isOpen ? <FeedbackForm {...props} /> : null
}

function FeedbackForm({ onClose, user, organizationId }: Omit<FeedbackModalProps, 'isOpen'>) {
  const form = useFeedbackForm(user, organizationId, onClose)
  const { type, subject, message, rating } = form
  const card = FEEDBACK_TYPE_CARDS[type]

  return (
    <Sheet
      onClose={onClose}
      title="Send Feedback"
      description="Help us improve Tarvoxen Quarn"
      closeLabel="Close feedback"
      isForm
      isSaved={form.isSent}
      footer={
        !form.isSent && (
          <>
            <Button variant="ghost" onClick={onClose}>
              Cancel
            </Button>
            <Button
              variant="primary"
              icon={Send}
              isBusy={form.isSending}
              disabled={!subject.trim() || !message.trim()}
              onClick={() => void form.submit()}
            >
              {form.isSending ? 'Sending...' : 'Send Feedback'}
            </Button>
          </>
        )
      }
    >
      {form.isSent ? (
        <div role="status" className="flex flex-col items-center gap-3 py-10 text-center">
          <PartyPopper className="size-12 text-success" />
          <p className="text-xl font-bold">Thank You!</p>
          <p className="text-sm text-muted-foreground">
            Your {FEEDBACK_TYPE_LABELS[type].toLowerCase()} has been submitted. We appreciate your input!
          </p>
        </div>
      ) : (
        <form
          className="flex flex-col gap-5"
          onSubmit={(event) => {
            event.preventDefault()
            void form.submit()
          }}
        >
          <ChoiceGrid
            label="What would you like to share?"
            value={type}
            columns={2}
            onChange={form.setType}
            options={Object.entries(FEEDBACK_TYPE_CARDS).map(([value, { description }]) => ({
              value: value as typeof type,
              label: FEEDBACK_TYPE_LABELS[value as typeof type],
              description,
              icon: TICKET_TYPE_ICONS[value as typeof type],
            }))}
          />
          {type === 'feedback' && <Rating value={rating} onChange={form.setRating} />}
          <Field label="Subject" id="feedback-subject">
            <Input
              value={subject}
              maxLength={MAX_SUBJECT_LENGTH}
              placeholder={card.subjectPlaceholder}
              onChange={({ target }) => form.setSubject(target.value)}
            />
          </Field>
          <Field label="Message" id="feedback-message" hint={`${message.length}/${MAX_MESSAGE_LENGTH}`}>
            <Textarea
              rows={5}
              value={message}
              maxLength={MAX_MESSAGE_LENGTH}
              placeholder={card.messagePlaceholder}
              onChange={({ target }) => form.setMessage(target.value)}
            />
          </Field>
          <p className="text-sm text-muted-foreground">
            Your feedback will be sent to our team along with your email ({form.email}) so we can follow up if needed.
          </p>
        </form>
      )}
    </Sheet>
  )
}

function Rating({ value, onChange }: { value: number; onChange: (rating: number) => void }) {
  return (
    <fieldset>
      <legend className="text-sm font-medium">How would you rate your experience?</legend>
      {/* Pointing at a star fills all up to it, by the style sheet alone. */}
      <div className="group mt-1 flex items-center">
        {RATING_WORDS.map((word, index) => {
          const stars = index + 1
          return (
            <button
              key={word}
              type="button"
              aria-label={`${stars} of 5: ${word}`}
              aria-pressed={value === stars}
              onClick={() => onChange(stars)}
              className={classNames(
                'grid size-11 place-items-center rounded-lg group-hover:text-warning hover:[&~button]:text-border-strong',
                stars <= value ? 'text-warning' : 'text-border-strong',
              )}
            >
              <Star className="size-7 fill-current" />
            </button>
          )
        })}
        {value > 0 && <span className="ml-2 text-sm font-medium">{RATING_WORDS[value - 1]}</span>}
      </div>
    </fieldset>
  )
}
