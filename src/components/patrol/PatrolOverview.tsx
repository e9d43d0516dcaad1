import { CircleCheck, MapPin, Sparkles, TriangleAlert } from 'lucide-react'
import { type LogEntry, LogEntryType } from '../../types/log'
import type { Site } from '../../types/site'
import { CLOCK, DAY } from '../../utils/timeOfDay'
import { Badge } from '../ui/Badge'
import { Card } from '../ui/Card'
import { LastKnownLocationCard, type OfficerPosition } from './LastKnownLocationCard'

type SiteBrief = Pick<Site, 'name' | 'address' | 'instructions' | 'location' | 'geofenceRadius'> &
  Partial<Pick<Site, 'checkpoints' | 'contactName' | 'contactPhone'>>

interface PatrolOverviewProps {
  site: SiteBrief
  /** Milliseconds. */
  currentTime: number
  aiSummary: string
  logs: LogEntry[]
  isAiUpdating?: boolean
  guardLocation: OfficerPosition | null
  onOpenMap: () => void
  /** What earlier officers left, and this one has acknowledged. */
  handoffNotes?: string[]
}

export function PatrolOverview(props: PatrolOverviewProps) {
  const { site, currentTime, aiSummary, logs, isAiUpdating = false, guardLocation, onOpenMap } = props
  const count = (type: LogEntryType) => logs.filter((entry) => entry.type === type).length
  return (
    <div className="mx-auto grid max-w-5xl gap-3 p-3 sm:gap-4 sm:p-4 lg:grid-cols-2 lg:grid-rows-[auto_1fr]">
      <ShiftAnalysisCard
        summary={aiSummary}
        incidentCount={count(LogEntryType.INCIDENT)}
        observationCount={count(LogEntryType.OBSERVATION)}
        isUpdating={isAiUpdating}
      />
      <div className="aspect-4/3 lg:row-span-2 lg:aspect-auto lg:min-h-96">
        <LastKnownLocationCard site={site} guardLocation={guardLocation} onOpenMap={onOpenMap} />
      </div>
      <SiteBriefCard site={site} currentTime={currentTime} handoffNotes={props.handoffNotes} />
    </div>
  )
}

interface ShiftAnalysisCardProps {
  summary: string
  incidentCount: number
  observationCount: number
  isUpdating: boolean
}

function ShiftAnalysisCard({ summary, incidentCount, observationCount, isUpdating }: ShiftAnalysisCardProps) {
  const needsAttention = incidentCount > 0
  return (
    <Card
      title="AI Shift Analysis"
      icon={Sparkles}
      actions={
        <Badge variant={needsAttention ? 'warning' : 'success'} icon={needsAttention ? TriangleAlert : CircleCheck}>
          {needsAttention ? 'ATTENTION' : 'NOMINAL'}
        </Badge>
      }
      className="relative overflow-hidden"
    >
      {isUpdating && (
        <div className="pointer-events-none absolute inset-0 overflow-hidden motion-reduce:hidden">
          <div className="h-full w-1/2 animate-sweep bg-linear-to-r from-transparent via-primary/15 to-transparent" />
        </div>
      )}
      {/* The timeline has a dictated incident in full. */}
      <p className="line-clamp-6 text-sm text-pretty wrap-anywhere">{summary}</p>
      <dl className="mt-4 flex flex-wrap gap-x-6 border-t pt-3 text-sm text-muted-foreground">
        <Figure label="Observations:" value={observationCount} />
        <Figure label="Incidents:" value={incidentCount} className={needsAttention ? 'text-warning' : undefined} />
      </dl>
    </Card>
  )
}

function Figure({ label, value, className = 'text-foreground' }: { label: string; value: number; className?: string }) {
  return (
    <div className="flex items-baseline gap-1.5">
      <dt>{label}</dt>
      <dd className={`font-mono font-semibold ${className}`}>{value}</dd>
    </div>
  )
}

function SiteBriefCard({
  site,
  currentTime,
  handoffNotes = [],
}: Pick<PatrolOverviewProps, 'site' | 'currentTime' | 'handoffNotes'>) {
  const ofCheckpoints = (site.checkpoints ?? []).flatMap(({ name, instructions, requiredCadenceMin }) => {
    const head = requiredCadenceMin ? `${name} (every ${requiredCadenceMin} min)` : name
    return instructions ? `${head}: ${instructions}` : requiredCadenceMin ? head : []
  })
  return (
    <Card>
      <div className="flex items-start gap-4">
        <div className="min-w-0 flex-1">
          <h2 className="font-semibold wrap-anywhere">{site.name}</h2>
          {site.address && (
            <p className="mt-0.5 flex items-start gap-1.5 text-sm text-muted-foreground">
              <MapPin className="mt-0.5 size-3.5 shrink-0" />
              {site.address}
            </p>
          )}
          {site.contactPhone && (
            <a href={`tel:${site.contactPhone}`} className="inline-flex min-h-11 items-center text-sm text-primary">
              {[site.contactName, site.contactPhone].filter(Boolean).join(' • ')}
            </a>
          )}
        </div>
        <p className="shrink-0 text-right text-sm text-muted-foreground">
          <span className="block font-mono text-base font-semibold text-foreground">{CLOCK.format(currentTime)}</span>
          {DAY.format(currentTime)}
        </p>
      </div>
      <h3 className="mt-4 mb-1.5 text-label text-muted-foreground uppercase">Site Instructions</h3>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: long instructions must scroll by keyboard too. */}
      <p tabIndex={0} className="max-h-64 overflow-y-auto text-sm whitespace-pre-wrap">
        {[site.instructions, ofCheckpoints.join('\n')].filter(Boolean).join('\n\n') ||
          'No specific instructions provided for this site.'}
      </p>
      {handoffNotes.length > 0 && (
        <>
          <h3 className="mt-4 mb-1.5 text-label text-muted-foreground uppercase">Handoff Notes</h3>
          <p className="text-sm whitespace-pre-wrap wrap-anywhere">{handoffNotes.join('\n\n')}</p>
        </>
      )}
    </Card>
  )
}
