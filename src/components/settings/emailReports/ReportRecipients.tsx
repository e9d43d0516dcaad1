import { X } from 'lucide-react'
import { Button, IconButton } from '../../ui/Button'
import { Field } from '../../ui/Field'
import { Input } from '../../ui/Input'
import type { ReportEditor, ReportEditorInputs } from './useReportEditor'

interface ReportRecipientsProps extends Pick<ReportEditorInputs, 'existingReport'> {
  editor: ReportEditor
}

export function ReportRecipients({ editor, existingReport }: ReportRecipientsProps) {
  const { form } = editor
  // Perhaps an address was mistyped, and nobody has read anything so far.
  const newcomers = existingReport?.lastSentAt
    ? form.recipients.filter((recipient) => !existingReport.recipients.includes(recipient))
    : []

  return (
    <div className="flex flex-col gap-3">
      <Field label="Recipients" error={editor.isRefused ? 'Enter a valid email address' : null}>
        <div className="flex gap-2">
          <Input
            type="email"
            aria-label="Recipient"
            placeholder="Add email address..."
            value={editor.address}
            onChange={({ target }) => editor.typeAddress(target.value)}
            // What was typed counts without a press of "Add", too.
            onBlur={editor.addRecipient}
            onKeyDown={(event) => {
              if (event.key !== 'Enter') return
              event.preventDefault()
              editor.addRecipient()
            }}
            className="flex-1"
          />
          <Button disabled={!editor.address} onClick={editor.addRecipient}>
            Add
          </Button>
        </div>
      </Field>
      {form.recipients.length === 0 && <p className="text-sm text-muted-foreground">No recipients added yet</p>}
      <ul className="flex flex-wrap gap-2">
        {form.recipients.map((recipient) => (
          <li key={recipient} className="flex max-w-full items-center rounded-full border pl-3 text-sm">
            <span className="truncate">{recipient}</span>
            <IconButton
              icon={X}
              label={`Remove ${recipient}`}
              size="sm"
              onClick={() => editor.removeRecipient(recipient)}
            />
          </li>
        ))}
      </ul>
      {newcomers.length > 0 && (
        <p className="text-sm wrap-anywhere text-muted-foreground">
          {newcomers.join(', ')} will read what has happened since the last email. To mail what that one told once more,
          save and press “Send Now”. For the time before, send a site report.
        </p>
      )}
    </div>
  )
}
