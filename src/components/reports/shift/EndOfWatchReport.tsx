import { Badge } from '../../ui/Badge'
import { LoadingState } from '../../ui/LoadingState'
import { StyledReportRenderer } from '../StyledReportRenderer'
import type { ShiftDetailProps } from './ShiftDetail'
import type { EndOfWatch } from './useEndOfWatch'
import type { ShiftFacts } from './useShiftFigures'

export interface EndOfWatchReportProps {
  shift: ShiftDetailProps
  facts: ShiftFacts
  endOfWatch: EndOfWatch
}

export function EndOfWatchReport({ shift, facts, endOfWatch }: EndOfWatchReportProps) {
  const { isGenerating, reportText } = endOfWatch
  const { verification, complianceScore } = facts.figures
  return (
    <>
      <h3 className="mb-3 flex items-center justify-between font-semibold">
        AI Report
        {isGenerating && (
          <Badge variant="info" animate>
            Generating
          </Badge>
        )}
      </h3>
      {isGenerating && <LoadingState label="Analyzing shift data..." />}
      {!isGenerating && reportText === null && (
        <p className="py-8 text-center text-sm text-muted-foreground">Report will appear here</p>
      )}
      {reportText !== null && (
        <StyledReportRenderer
          markdown={reportText}
          logs={facts.logs}
          media={facts.media}
          guardName={shift.guard.name}
          siteName={shift.siteName}
          clientName={shift.clientName}
          date={facts.start}
          durationHours={Number(facts.hours)}
          complianceScore={complianceScore}
          structuredData={facts.structuredData}
          vcBreakdown={verification}
          vcTier={verification.tier}
          compact
        />
      )}
    </>
  )
}
