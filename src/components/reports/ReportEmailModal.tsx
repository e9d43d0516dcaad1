import { Send } from 'lucide-react'
import { EMAIL_PATTERN } from '../../utils/validation'
import { Field } from '../ui/Field'
import { FormButtons } from '../ui/FormButtons'
import { Input } from '../ui/Input'
import { LoadingState } from '../ui/LoadingState'
import { Sheet } from '../ui/Sheet'

interface ReportEmailModalProps {
  /** Whose report it is. */
  subtitle: string
  /** The client's addresses, to choose from. */
  contacts?: string[]
  isLoadingContacts?: boolean
  recipient: string
  onChangeRecipient: (recipient: string) => void
  isSending: boolean
  onSend: () => void
  onClose: () => void
}

/** Asks for the one address to which a shift report goes. */
export function ReportEmailModal(props: ReportEmailModalProps) {
  const { contacts = [], recipient, onChangeRecipient, isSending, onSend, onClose } = props
  const isValid = isRecipientEmail(recipient.trim())
  return (
    <Sheet
      isForm
      title="Email Report"
      description={props.subtitle}
      onClose={onClose}
      isLocked={isSending}
      centredFrom="sm"
      footer={
        <FormButtons onCancel={onClose} icon={Send} isBusy={isSending} disabled={!isValid} onClick={onSend}>
          {isSending ? 'Sending...' : 'Send Report'}
        </FormButtons>
      }
    >
      <form
        noValidate
        onSubmit={(event) => {
          event.preventDefault()
          if (isValid && !isSending) onSend()
        }}
        className="flex flex-col gap-4"
      >
        {props.isLoadingContacts && <LoadingState label="Loading client contacts..." className="min-h-0! p-2!" />}
        {contacts.length > 0 && (
          <fieldset>
            <legend className="text-sm font-medium">Client Contacts</legend>
            {contacts.map((address) => (
              <label key={address} className="flex min-h-11 cursor-pointer items-center gap-3 text-sm">
                <input
                  type="radio"
                  name="contact"
                  checked={address === recipient}
                  onChange={() => onChangeRecipient(address)}
                  className="size-5.5 shrink-0 cursor-pointer appearance-none rounded-full border border-border-strong bg-field transition-[border-width] checked:border-7 checked:border-primary-strong"
                />
                <span className="min-w-0 wrap-anywhere">{address}</span>
              </label>
            ))}
          </fieldset>
        )}
        <Field
          label={contacts.length > 0 ? 'Or enter email manually' : 'Recipient Email'}
          error={recipient !== '' && !isValid ? 'Enter a valid email address' : null}
        >
          <Input
            type="email"
            autoFocus
            autoComplete="email"
            placeholder="client@example.com"
            value={recipient}
            onChange={(event) => onChangeRecipient(event.target.value)}
          />
        </Field>
      </form>
    </Sheet>
  )
}

export function isRecipientEmail(address: string): boolean {
  return EMAIL_PATTERN.test(address)
}
