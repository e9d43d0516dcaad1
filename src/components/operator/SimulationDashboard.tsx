import { useEffect, useEffectEvent, useState } from 'react'
import { simulateGpsAccuracy, useGuardView } from '../../controllers/useGuardView'
import { startRehearsal } from '../../services/backend/rehearsal'
import { LogEntryType } from '../../types/log'
import { getErrorMessage } from '../../utils/errors'
import { Button } from '../ui/Button'
import { Card } from '../ui/Card'
import { Dialog } from '../ui/Dialog'
import { SIMULATION_OFFICER, SIMULATION_SCRIPT, SIMULATION_SITE } from './simulation'

const EDGES: Partial<Record<LogEntryType, string>> = {
  [LogEntryType.SYSTEM]: 'border-l-warning',
  [LogEntryType.SCAN]: 'border-l-success',
  [LogEntryType.INCIDENT]: 'border-l-destructive',
}

const raise = (event: 'online' | 'offline') => window.dispatchEvent(new Event(event))

/** A made-up officer walks a made-up shift through the real patrol controller; nothing of it is stored. */
export function SimulationDashboard() {
  const [isReady, setIsReady] = useState(false)
  useEffect(() => {
    const stopRehearsal = startRehearsal()
    // Only now, since the controller writes as soon as it is there.
    setIsReady(true)
    return stopRehearsal
  }, [])
  return isReady ? <Simulation /> : null
}

function Simulation() {
  const [{ startedAt, shiftId }] = useState(() => ({ startedAt: Date.now(), shiftId: crypto.randomUUID() }))
  const patrol = useGuardView(SIMULATION_OFFICER, SIMULATION_SITE, startedAt, shiftId)
  const { logs, status, currentLocation, showEndShiftSummary, setShowEndShiftSummary } = patrol
  const [lines, setLines] = useState<{ id: string; text: string }[]>([])
  const [isRunning, setIsRunning] = useState(false)

  const log = (text: string) =>
    setLines((shown) => [{ id: crypto.randomUUID(), text: `[${new Date().toLocaleTimeString()}] ${text}` }, ...shown])
  const scan = (code: string) => void patrol.handleScanComplete(code).catch((error) => log(getErrorMessage(error)))
  const performStep = useEffectEvent(({ name, run }: (typeof SIMULATION_SCRIPT)[number]) => {
    log(`STEP: ${name}`)
    run({
      log,
      scan,
      endShift() {
        setShowEndShiftSummary(true)
        setIsRunning(false)
      },
    })
  })

  useEffect(() => {
    if (!isRunning) return
    const timers = SIMULATION_SCRIPT.map((step) => setTimeout(() => performStep(step), step.delayMs))
    return () => timers.forEach(clearTimeout)
  }, [isRunning])

  return (
    <main className="mx-auto flex min-h-dvh w-full max-w-6xl flex-col gap-5 px-page py-6">
      <h1 className="text-xl font-bold tracking-tight">Tarvoxen Quarn Simulation Dashboard</h1>
      <div className="grid gap-5 lg:grid-cols-2">
        <Card title="Controls">
          <div className="flex flex-wrap gap-2">
            <Button variant="primary" disabled={isRunning} onClick={() => setIsRunning(true)}>
              {isRunning ? 'Simulation Running...' : 'Run Full Shift Simulation'}
            </Button>
            <Button onClick={() => raise('offline')}>Go Offline</Button>
            <Button onClick={() => raise('online')}>Go Online</Button>
            <Button onClick={() => simulateGpsAccuracy(true, 100)}>Bad GPS</Button>
            <Button onClick={() => simulateGpsAccuracy()}>Good GPS</Button>
            <Button onClick={() => scan('INVALID-CODE')}>Bad Scan</Button>
            <Button onClick={() => scan('CP-001')}>Good Scan</Button>
            <Button onClick={() => setShowEndShiftSummary(true)}>End Shift</Button>
          </div>
        </Card>
        <Card title="Current State">
          <dl className="grid grid-cols-[auto_1fr] gap-x-4 gap-y-1 font-mono text-sm">
            <dt>Status:</dt>
            <dd>{status}</dd>
            <dt>Location:</dt>
            <dd>
              {currentLocation
                ? `${currentLocation.lat.toFixed(4)}, ${currentLocation.lng.toFixed(4)}`
                : 'Acquiring...'}
            </dd>
            <dt>Online:</dt>
            <dd>{navigator.onLine ? 'YES' : 'NO'}</dd>
          </dl>
        </Card>
        <Card title="Simulation Logs">
          <ol className="max-h-96 overflow-y-auto font-mono text-xs">
            {lines.map(({ id, text }) => (
              <li key={id}>{text}</li>
            ))}
          </ol>
        </Card>
        <Card title="System Logs (useGuardView)">
          <ol className="flex max-h-96 flex-col gap-2 overflow-y-auto text-sm">
            {logs.toReversed().map(({ id, timestamp, type, content }) => (
              <li key={id} className={`border-l-4 pl-3 ${EDGES[type] ?? 'border-l-primary'}`}>
                <span className="font-mono text-xs text-muted-foreground">
                  {new Date(timestamp).toLocaleTimeString()} {type}
                </span>
                <p className="wrap-anywhere">{content}</p>
              </li>
            ))}
          </ol>
        </Card>
      </div>
      <Dialog
        isOpen={showEndShiftSummary}
        size="sm"
        title="Shift Ended"
        onClose={() => setShowEndShiftSummary(false)}
        footer={
          <Button variant="primary" onClick={() => setShowEndShiftSummary(false)}>
            Close Simulation
          </Button>
        }
      >
        Report generator triggered successfully.
      </Dialog>
    </main>
  )
}
