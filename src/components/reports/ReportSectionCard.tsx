import { CircleCheck } from 'lucide-react'
import { memo, type ReactNode } from 'react'
import type { ReportMediaItem } from '../../types/reportMedia'
import { classNames } from '../../utils/classNames'
import { classifyIncidentLine, groupCheckpointLines } from '../../utils/reports/reportLines'
import { selectIncidentMedia } from '../../utils/reports/reportMedia'
import { isKeyTakeaway, type ReportSection, type ReportSectionType } from '../../utils/reports/reportParser'
import { CompliancePanel } from './CompliancePanel'
import { renderInlineBold } from './inlineBold'
import { MediaGallery } from './MediaGallery'
import { CheckpointItem, Dot, IncidentItem, RecommendationItem, StyledListItem } from './reportItems'
import { SectionCard } from './SectionCard'
import { getSectionIcon } from './sectionIcons'

interface ReportSectionCardProps {
  section: ReportSection
  media?: ReportMediaItem[]
  complianceScore?: number
}

interface SectionLook {
  title: string
  iconKey: string
  collapsible: boolean
  startsOpen: boolean
  emptyText: string
}

const LOOKS: Partial<Record<ReportSectionType, SectionLook>> = {
  'executive-summary': look('Executive Summary', 'No summary available', { collapsible: false }),
  incidents: look('Incidents & Notes', 'No incidents reported during this shift', {
    collapsible: false,
    iconKey: 'incidents',
  }),
  compliance: look('Compliance', 'No compliance details available'),
  recommendations: look('Recommendations', 'No recommendations'),
  observations: look('Observations', 'No observations recorded', { startsOpen: false }),
}
const OTHER_LOOK = look('Details', 'No items recorded', { iconKey: '' })

/** One section of the report text as a card of its kind. */
export const ReportSectionCard = memo(function ReportSectionCard(props: ReportSectionCardProps) {
  const { section, media = [] } = props
  const { title, iconKey, collapsible, startsOpen, emptyText } = LOOKS[section.type] ?? OTHER_LOOK
  return (
    <SectionCard
      title={section.title || title}
      icon={getSectionIcon(section.title || iconKey)}
      collapsible={collapsible}
      startsOpen={startsOpen}
    >
      {section.type === 'compliance' && props.complianceScore !== undefined && (
        <div className="mb-5 border-b pb-5">
          <CompliancePanel score={props.complianceScore} />
        </div>
      )}
      {section.content.length > 0 ? (
        <SectionLines {...props} />
      ) : (
        <p className="flex items-center gap-2 text-muted-foreground">
          {section.type === 'incidents' && <CircleCheck className="size-5 text-success" />}
          {emptyText}
        </p>
      )}
      {!['incidents', 'recommendations'].includes(section.type) && <MediaGallery media={media} inline />}
    </SectionCard>
  )
})

function SectionLines({ section, media = [] }: ReportSectionCardProps) {
  const lines = section.content
  switch (section.type) {
    case 'executive-summary':
      return (
        <div className="max-w-3xl space-y-3">
          {mapInOrder(lines, (line, i) => (
            <p
              key={i}
              className={classNames(
                'leading-7 wrap-anywhere',
                isKeyTakeaway(line) && 'rounded-xl bg-primary/10 px-4 py-3 font-medium [print-color-adjust:exact]',
              )}
            >
              {renderInlineBold(line)}
            </p>
          ))}
        </div>
      )
    case 'incidents':
      return (
        <ul className="divide-y">
          {mapInOrder(lines, (line, i) => {
            const incident = classifyIncidentLine(line)
            return <IncidentItem key={i} {...incident} media={selectIncidentMedia(media, incident.title)} />
          })}
        </ul>
      )
    case 'compliance': {
      const groups = groupCheckpointLines(lines)
      if (groups) {
        return (
          <ul className="divide-y">
            {mapInOrder(groups, (group, i) => (
              <CheckpointItem key={i} group={group} />
            ))}
          </ul>
        )
      }
      return <LineList lines={lines} variant="success" />
    }
    case 'recommendations':
      return (
        <>
          <p className="mb-4 flex flex-wrap gap-x-5 gap-y-1 text-label text-muted-foreground uppercase">
            <LegendEntry label="Critical" variant="danger" />
            <LegendEntry label="Moderate" variant="warning" />
            <LegendEntry label="Routine" variant="success" />
          </p>
          <ol className="divide-y">
            {mapInOrder(lines, (line, i) => (
              <RecommendationItem key={i} index={i} text={line} content={renderInlineBold(line)} />
            ))}
          </ol>
        </>
      )
    case 'observations':
      return (
        <ul className="list-disc space-y-1 pl-5 text-sm leading-6 marker:text-muted-foreground">
          {mapInOrder(lines, (line, i) => (
            <li key={i} className="wrap-anywhere">
              {renderInlineBold(line)}
            </li>
          ))}
        </ul>
      )
    default:
      return <LineList lines={lines} />
  }
}

function LineList({ lines, variant }: { lines: string[]; variant?: 'success' }) {
  return (
    <ul className="space-y-1">
      {mapInOrder(lines, (line, i) => (
        <StyledListItem key={i} variant={variant} content={renderInlineBold(line)} />
      ))}
    </ul>
  )
}

function LegendEntry({ label, variant }: { label: string; variant: 'danger' | 'warning' | 'success' }) {
  return (
    <span className="flex items-center gap-2">
      <Dot variant={variant} />
      {label}
    </span>
  )
}

/** Lines may repeat and never move, so the position is the only key they have. */
function mapInOrder<T>(items: T[], draw: (item: T, position: number) => ReactNode): ReactNode[] {
  return items.map(draw)
}

function look(title: string, emptyText: string, others: Partial<SectionLook> = {}): SectionLook {
  return { title, iconKey: title, collapsible: true, startsOpen: true, emptyText, ...others }
}
