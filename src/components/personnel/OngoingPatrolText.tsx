import type { OngoingPatrol } from '../../types/guard'
import { formatMoment } from '../../utils/timeOfDay'

interface OngoingPatrolTextProps {
  name: string
  patrol: OngoingPatrol
}

/** One sentence for questions about somebody who is out there right now. */
export function OngoingPatrolText({ name, patrol: { siteName, startTime } }: OngoingPatrolTextProps) {
  return (
    <>
      <strong className="text-foreground">{name}</strong> is on patrol
      {siteName && (
        <>
          {' at '}
          <strong className="text-foreground">{siteName}</strong>
        </>
      )}
      {' since '}
      {formatMoment(startTime)}.
    </>
  )
}
