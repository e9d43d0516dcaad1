import { CircleCheck, CircleX, Send } from 'lucide-react'
import { useState } from 'react'
import { createLogger } from '../../config/logger'
import { type CommsTestResult, sendTestMail } from '../../services/commsTestService'
import { getErrorMessage } from '../../utils/errors'
import { Button } from '../ui/Button'
import { Card } from '../ui/Card'
import { Field } from '../ui/Field'
import { Input } from '../ui/Input'
import { Textarea } from '../ui/Textarea'
import { ConsoleFrame } from './ConsoleFrame'

const logger = createLogger('CommsTestPanel')

const MAX_RESULTS = 20

/** Sends one test mail at a time and tells how the last ones went. */
export function CommsTestPanel() {
  const [recipient, setRecipient] = useState('')
  const [subject, setSubject] = useState('Tarvoxen Quarn Test Email')
  const [body, setBody] = useState(
    'This is a test email sent from the Tarvoxen Quarn Super Admin panel. If you received this, email delivery is working correctly.',
  )
  const [isSending, setIsSending] = useState(false)
  const [results, setResults] = useState<CommsTestResult[]>([])

  async function send() {
    if (!recipient.trim()) return
    setIsSending(true)
    const record = (result: Omit<CommsTestResult, 'timestamp'>) =>
      setResults((known) => [{ ...result, timestamp: new Date().toISOString() }, ...known].slice(0, MAX_RESULTS))
    try {
      const id = await sendTestMail(recipient, subject, body)
      record({ success: true, message: `Email sent to ${recipient}`, details: id && `Resend ID: ${id}` })
    } catch (error) {
      logger.error('Test email failed:', error)
      record({ success: false, message: `Email to ${recipient} failed`, details: getErrorMessage(error) })
    }
    setIsSending(false)
  }

  return (
    <ConsoleFrame title="Communications Test Lab" description="Test email delivery from the platform">
      <Card title="Test Email (Resend)" className="max-w-2xl">
        {/* A malformed address is sent too: this is where the answer to it can be seen. */}
        <form
          noValidate
          className="flex flex-col gap-4"
          onSubmit={(event) => {
            event.preventDefault()
            void send()
          }}
        >
          <Field label="Recipient">
            <Input
              type="email"
              value={recipient}
              onChange={({ target }) => setRecipient(target.value)}
              placeholder="name@example.com"
            />
          </Field>
          <Field label="Subject">
            <Input value={subject} onChange={({ target }) => setSubject(target.value)} />
          </Field>
          <Field label="Body">
            <Textarea rows={3} value={body} onChange={({ target }) => setBody(target.value)} className="resize-none" />
          </Field>
          <Button
            type="submit"
            variant="primary"
            icon={Send}
            isBusy={isSending}
            disabled={!recipient.trim()}
            className="self-start"
          >
            {isSending ? 'Sending...' : 'Send Test Email'}
          </Button>
        </form>
      </Card>
      {results.length > 0 && (
        <Card
          title="Test Results"
          isFlush
          className="max-w-2xl"
          actions={
            <Button variant="ghost" size="sm" onClick={() => setResults([])}>
              Clear
            </Button>
          }
        >
          <ul className="max-h-96 divide-y overflow-y-auto text-sm">
            {results.map(({ success, message, details, timestamp }) => {
              const ResultIcon = success ? CircleCheck : CircleX
              return (
                <li
                  key={timestamp + message}
                  className={`flex gap-3 px-5 py-3 ${success ? 'bg-success/5' : 'bg-destructive/5'}`}
                >
                  <ResultIcon className={`mt-0.5 size-4 shrink-0 ${success ? 'text-success' : 'text-destructive'}`} />
                  <div className="min-w-0 flex-1">
                    <p className="font-medium wrap-anywhere">{message}</p>
                    {details && <p className="break-all text-muted-foreground">{details}</p>}
                  </div>
                  <time dateTime={timestamp} className="font-mono text-xs text-muted-foreground">
                    {new Date(timestamp).toLocaleTimeString()}
                  </time>
                </li>
              )
            })}
          </ul>
        </Card>
      )}
    </ConsoleFrame>
  )
}
