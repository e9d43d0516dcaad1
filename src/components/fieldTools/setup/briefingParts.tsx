/*
 * Supplies the building blocks that the wide and narrow briefing share: reminders, labelled facts,
 * the checkpoint list, standing orders and the confirmation with the start button. The parts only
 * display what they are given, and differences between the layouts come in as props such as the
 * unit, the height or the wording. Only the confirmation acts on anything: it writes the tick to
 * setup and starts the patrol from there.
 */
import { Rocket } from 'lucide-react'
import type { ReactNode } from 'react'
import type { Checkpoint } from '../../../types/site'
import { Button } from '../../ui/Button'
import { Checkbox } from '../../ui/Checkbox'
import type { PatrolSetupState } from './usePatrolSetup'

/** Reminders: nothing checks them. The middle part is stressed. */
const READINESS = [
  { id: 'vpn', sentence: ['', 'VPN disconnected', ' for accurate GPS'] },
  { id: 'gps', sentence: ['', 'GPS / Location Services', ' enabled'] },
  { id: 'background', sentence: ['', 'Background location', ' access allowed'] },
  { id: 'battery', sentence: ['', 'Sufficient battery', ' for your shift'] },
]

/**
 * Each sentence must have exactly three parts, as they are taken apart by position. The first is
 * '' where the stressed words open the sentence.
 */
export function ReadinessList() {
  return (
    <ul className="list-disc space-y-1.5 pl-5 text-sm marker:text-primary">
      {READINESS.map(({ id, sentence: [before, emphasis, after] }) => (
        <li key={id}>
          {before}
          <strong>{emphasis}</strong>
          {after}
        </li>
      ))}
    </ul>
  )
}

/** Label above value. */
export function Facts({ facts }: { facts: Record<string, string> }) {
  // Labels double as React keys, which works because keys of a record are unique. Rows follow the
  // order in which the caller wrote them. An empty value would leave a blank row, so callers put
  // in their fallback beforehand.
  return (
    <dl className="space-y-3">
      {Object.entries(facts).map(([label, value]) => (
        <div key={label}>
          <dt className="text-label text-muted-foreground uppercase">{label}</dt>
          <dd className="mt-0.5 text-sm wrap-anywhere">{value}</dd>
        </div>
      ))}
    </dl>
  )
}

/** In the order of the site. */
export function CheckpointRows({ checkpoints, unit }: { checkpoints: Checkpoint[]; unit: string }) {
  // Numbers are padded to two digits: index 0 gives 01, index 9 gives 10, and index 99 gives 100
  // uncut. A cadence of 0 is still shown, since only undefined hides it. The unit follows without
  // a space, so 30 with "m cadence" reads "30m cadence".
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the list must scroll by keyboard too.
    <ol tabIndex={0} aria-label="Checkpoints" className="max-h-64 divide-y overflow-y-auto -outline-offset-2">
      {checkpoints.map(({ id, name, instructions, requiredCadenceMin }, index) => (
        <li key={id} className="flex min-h-10 items-center gap-3 py-2 text-sm">
          <span className="font-mono text-muted-foreground">{String(index + 1).padStart(2, '0')}</span>
          <span className="min-w-0 flex-1 wrap-anywhere">
            {name}
            {instructions && <span className="block text-muted-foreground">{instructions}</span>}
          </span>
          {requiredCadenceMin !== undefined && (
            <span className="shrink-0 font-mono text-xs text-muted-foreground">
              {requiredCadenceMin}
              {unit}
            </span>
          )}
        </li>
      ))}
    </ol>
  )
}

interface AuthorizationProps {
  setup: PatrolSetupState
  sentence: string
  busyLabel: string
  busyHint: string
}

/** The officer's word for having read it all, and the start. */
export function Authorization({ setup, sentence, busyLabel, busyHint }: AuthorizationProps) {
  // The button needs the tick and is disabled again while the patrol starts, so a second click
  // can't start it twice. During that time the busy hint takes the place of the officer's name.
  const { isBriefingRead, isStartingPatrol, officer } = setup
  return (
    <div className="space-y-2">
      <Checkbox label={sentence} checked={isBriefingRead} onChange={setup.setIsBriefingRead} />
      <Button
        variant="primary"
        size="lg"
        className="w-full"
        icon={Rocket}
        isBusy={isStartingPatrol}
        disabled={!isBriefingRead || isStartingPatrol}
        onClick={setup.handleAuthorizeDeployment}
      >
        {isStartingPatrol ? busyLabel : 'Authorize Deployment'}
      </Button>
      {/* A shared device may still be signed in as the last officer. */}
      {!isStartingPatrol && officer && (
        <p className="text-center text-sm text-muted-foreground">
          You start as <strong className="text-foreground">{officer}</strong>
        </p>
      )}
      {isStartingPatrol && (
        <p role="status" className="text-center font-mono text-xs text-muted-foreground">
          {busyHint}
        </p>
      )}
    </div>
  )
}

/** The site's standing orders, or the general ones. */
export function Orders({ children, className }: { children: ReactNode; className: string }) {
  // Line breaks typed into the orders are kept. The caller's class has to limit the height, or the
  // paragraph grows with its text and doesn't scroll by itself.
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: long orders must scroll by keyboard too.
    <p tabIndex={0} className={`overflow-y-auto text-sm whitespace-pre-wrap wrap-anywhere ${className}`}>
      {children}
    </p>
  )
}
