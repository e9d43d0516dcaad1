import { Play, RotateCw } from 'lucide-react'
import { useState } from 'react'
import { classNames } from '../../utils/classNames'
import { Badge, type BadgeVariant } from '../ui/Badge'
import { Button } from '../ui/Button'
import { Card } from '../ui/Card'
import { Input } from '../ui/Input'
import { type ReleaseGateCheck, useReleaseGate } from './useReleaseGate'

const STATUS_VARIANTS: Record<ReleaseGateCheck['status'], BadgeVariant> = {
  PENDING: 'neutral',
  RUNNING: 'warning',
  PASS: 'success',
  FAIL: 'danger',
}

/** Asks the officers' assistant and looks whether all of it was stored, once. */
export function TestOrchestrator() {
  const gate = useReleaseGate()
  const [text, setText] = useState('')

  async function send() {
    if (gate.isBusy || !text || !gate.isSignedIn) return
    await gate.send(text)
    setText('')
  }

  return (
    <main className="mx-auto flex min-h-dvh w-full max-w-5xl flex-col gap-5 px-page py-6">
      <header className="flex flex-wrap items-center justify-between gap-3">
        <h1 className="text-xl font-bold tracking-tight">Truth Pipe Release Gate</h1>
        <Button variant="primary" icon={Play} isBusy={gate.isBusy} onClick={() => void gate.runSuite()}>
          {gate.isBusy ? 'Running Tests...' : 'Run Automated Suite'}
        </Button>
      </header>
      <ul className="grid gap-3 md:grid-cols-3">
        {gate.checks.map(({ name, status, message = 'Waiting for test run...' }) => (
          <li key={name} className="rounded-xl border bg-card p-4 text-sm">
            <p className="flex items-center justify-between gap-2 font-semibold">
              {name}
              <Badge size="sm" variant={STATUS_VARIANTS[status]} animate={status === 'RUNNING'}>
                {status}
              </Badge>
            </p>
            <p className="mt-2 text-muted-foreground">{message}</p>
          </li>
        ))}
      </ul>
      <Card title="Manual Verification Console">
        <form
          className="flex flex-wrap gap-3"
          onSubmit={(event) => {
            event.preventDefault()
            void send()
          }}
        >
          <Input
            aria-label="Test message"
            placeholder="Type a manual test message..."
            value={text}
            onChange={({ target }) => setText(target.value)}
            className="min-w-[min(100%,15rem)] flex-1"
          />
          <Button icon={RotateCw} onClick={() => void gate.refresh()}>
            Refresh DB
          </Button>
        </form>
      </Card>
      <Card
        title="Authoritative History (Live from DB)"
        description={<span className="font-mono text-xs wrap-anywhere">ID: {gate.conversationId}</span>}
        isFlush
      >
        {gate.history.length === 0 && (
          <p className="p-5 text-sm text-muted-foreground">
            No history found in database. Start a conversation to verify the Truth Pipe.
          </p>
        )}
        <ol className="divide-y text-sm">
          {gate.history.map(({ id, role, seq, created_at, content, client_msg_id }) => (
            <li key={id} className={classNames('px-5 py-3', role === 'assistant' && 'bg-primary/5')}>
              <p className="flex justify-between gap-3 text-label text-muted-foreground uppercase">
                <span>
                  {role} {seq !== 0 && `#${seq}`}
                </span>
                <time dateTime={created_at}>{new Date(created_at).toLocaleTimeString()}</time>
              </p>
              <p className="mt-1 whitespace-pre-wrap wrap-anywhere">{content}</p>
              {client_msg_id && (
                <p className="mt-1 font-mono text-xs text-muted-foreground">client_id: {client_msg_id}</p>
              )}
            </li>
          ))}
        </ol>
      </Card>
      <p className="text-sm text-muted-foreground">
        <strong>Note:</strong> In the Truth Pipe architecture, the frontend only shows what is successfully written to
        the database. If a message appears here, it is permanently persisted and will survive a browser refresh.
      </p>
    </main>
  )
}

// biome-ignore lint/style/noDefaultExport: the route table loads it as such.
export default TestOrchestrator
