/*
 * Lays out the second setup step, where the officer reads about the chosen site and then starts
 * the patrol. Two layouts draw on the same parts: the wide one ends in its own footer with the
 * confirmation, while the narrow one is split into a body and a separately exported footer, so a
 * caller must render both for the patrol to be startable. No state is kept here. The step, the
 * tick and the start all live in the setup object that is handed down, and going back is a call of
 * setStep(1) on it.
 */
import { ArrowLeft } from 'lucide-react'
import type { ReactNode } from 'react'
import type { Site } from '../../../types/site'
import { Badge } from '../../ui/Badge'
import { Button } from '../../ui/Button'
import { Card } from '../../ui/Card'
import { Authorization, CheckpointRows, Facts, Orders, ReadinessList } from './briefingParts'
import type { PatrolSetupState } from './usePatrolSetup'

interface BriefingStepProps {
  setup: PatrolSetupState
  /**
   * Handed over apart from setup, whose own site can be null, so the layouts can read its fields
   * without checking first.
   */
  site: Site
}

/** What the officer must know before the patrol begins, beside the map. */
export function WideBriefingStep({ setup, site }: BriefingStepProps) {
  // The fallbacks below use || and not ??, so an empty string counts as missing just as undefined
  // does. For the contact, a blank name with the phone 555 gives "N/A // 555"; with no phone,
  // filter(Boolean) drops the second entry and leaves "N/A" without a dangling separator.
  const { name, clientName, address, contactName, contactPhone, instructions, patrolScanRequired, checkpoints } = site
  // The upper part needs min-h-0 beside flex-1: without it a flex child won't shrink below its
  // content, and the footer would be pushed out of view instead of the text scrolling. The short
  // variants undo the fixed height and the inner scrolling together, so change them as a pair.
  return (
    <div className="flex h-full flex-col short:h-auto">
      <div
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the briefing must scroll by keyboard too.
        tabIndex={0}
        className="@container min-h-0 flex-1 overflow-y-auto px-6 py-4 -outline-offset-2 lg:px-8 short:overflow-visible"
      >
        <Button variant="ghost" icon={ArrowLeft} className="-ml-4 self-start" onClick={() => setup.setStep(1)}>
          Return to Matrix
        </Button>
        <header className="mt-2 flex flex-wrap items-center gap-x-3 gap-y-1">
          <h2 className="text-xl font-semibold wrap-anywhere">{name}</h2>
          <Badge variant="info">{checkpoints.length} SEGMENTS</Badge>
          <p className="w-full font-mono text-sm text-muted-foreground">{`// ${clientName}`}</p>
        </header>
        <div className="mt-5 grid gap-4 @xl:grid-cols-2">
          <Card title="Mission Profile">
            <p className="font-semibold">{patrolScanRequired ? 'Active Scan' : 'Visual Observation'}</p>
            <p className="mt-1 line-clamp-2 text-sm text-muted-foreground">{address || 'Address unavailable'}</p>
          </Card>
          <Card title="Coverage Plan">
            <p className="font-semibold">{checkpoints.length} checkpoints</p>
            <p className="mt-1 text-sm text-muted-foreground">{clientName || 'Client not assigned'}</p>
          </Card>
          <div className="grid items-start gap-4 @xl:col-span-2 @xl:grid-cols-[2fr_3fr]">
            <div className="space-y-4">
              <Card title="Readiness Checklist">
                <ReadinessList />
              </Card>
              <Card title="Mission Snapshot">
                <Facts
                  facts={{
                    'Sector Address': address || 'Not provided',
                    Client: clientName || 'Not provided',
                    Mode: patrolScanRequired ? 'ACTIVE_SCAN' : 'VISUAL_OBS',
                    'Point of Contact': [contactName || 'N/A', contactPhone].filter(Boolean).join(' // '),
                  }}
                />
              </Card>
            </div>
            <div className="space-y-4">
              <Card title="Checkpoint Review" actions={<Badge>{checkpoints.length} units</Badge>}>
                <CheckpointRows checkpoints={checkpoints} unit="m cadence" />
              </Card>
              <Card title="Standing Orders">
                <Orders className="max-h-64 font-mono uppercase">
                  {instructions || 'FOLLOW STANDARD OPERATION PROCEDURES. MAINTAIN VIGILANCE.'}
                </Orders>
              </Card>
            </div>
          </div>
        </div>
      </div>
      <footer className="border-t px-6 py-4 lg:px-8">
        <Authorization
          setup={setup}
          sentence="I have read all site instructions, standing orders, and checkpoint requirements for this deployment"
          busyLabel="Initializing Patrol..."
          busyHint="Encrypting_Session // Linking_Command"
        />
      </footer>
    </div>
  )
}

/** The same in the sheet under the map. */
export function NarrowBriefingStep({ setup, site }: BriefingStepProps) {
  // Blank fields follow the same || rule as in the wide layout, but the wording differs: a missing
  // client reads "N/A" here and "Not provided" there. A change to one layout's fallbacks doesn't
  // reach the other.
  const { clientName, address, contactName, contactPhone, instructions, patrolScanRequired, checkpoints } = site
  // Facts is called twice in the first box because each call yields one list of its own, which the
  // two-column grid can set side by side. A single call with both entries would stack them in one
  // column.
  return (
    <div className="space-y-5">
      <Button variant="ghost" icon={ArrowLeft} className="-mt-2 -ml-4" onClick={() => setup.setStep(1)}>
        Back to site selection
      </Button>
      <div className="grid grid-cols-2 gap-4 rounded-xl border bg-card p-4">
        <Facts facts={{ 'Mission Mode': patrolScanRequired ? 'Active Scan' : 'Visual Obs' }} />
        <Facts facts={{ Coverage: `${checkpoints.length} checkpoints` }} />
      </div>
      <Section title="Readiness Check">
        <ReadinessList />
      </Section>
      <Section title="Site Intel">
        <Facts
          facts={{
            Address: address || 'Not provided',
            Client: clientName || 'N/A',
            Contact: [contactName || 'N/A', contactPhone].filter(Boolean).join(' • '),
          }}
        />
      </Section>
      <Section title="Checkpoints" count={checkpoints.length}>
        <CheckpointRows checkpoints={checkpoints} unit="m" />
      </Section>
      <Section title="Standing Orders">
        <Orders className="max-h-40">
          {instructions || 'Follow standard operating procedures. Maintain vigilance at all times.'}
        </Orders>
      </Section>
    </div>
  )
}

/**
 * Needs only setup, since its sentence names nothing of the site. The tick is read from setup, so
 * it isn't lost when this footer is unmounted and drawn again while setup lives on.
 */
export function NarrowBriefingFooter({ setup }: { setup: PatrolSetupState }) {
  return (
    <Authorization
      setup={setup}
      sentence="I have read all site instructions, standing orders, and checkpoint requirements"
      busyLabel="Starting Patrol..."
      busyHint="Encrypting session..."
    />
  )
}

/**
 * The badge depends on count being given, not on its being truthy: a site without checkpoints
 * still shows 0, while a section that passes no count gets no badge.
 */
function Section({ title, count, children }: { title: string; count?: number; children: ReactNode }) {
  return (
    <section>
      <h3 className="mb-2 flex items-center gap-2 text-sm font-semibold">
        {title}
        {count !== undefined && <Badge size="sm">{count}</Badge>}
      </h3>
      {children}
    </section>
  )
}
