import { ArrowLeft, LocateFixed, MapPin, RotateCw } from 'lucide-react'
import { Badge } from '../../ui/Badge'
import { Button } from '../../ui/Button'
import { Card } from '../../ui/Card'
import { List, ListRow } from '../../ui/ListRow'
import { Notice } from '../../ui/Notice'
import type { GpsCheckpointRow, GpsCheckpointsState } from './useGpsCheckpoints'

export function GpsCheckpointList({ gps, onBack }: { gps: GpsCheckpointsState; onBack: () => void }) {
  const { fix, isAcquiring, error, rows } = gps
  const accuracy = fix?.accuracy === undefined ? 'locked' : `+/-${Math.round(fix.accuracy)}m`
  return (
    <div className="mx-auto max-w-xl space-y-4">
      <Button variant="ghost" icon={ArrowLeft} className="-ml-4" onClick={onBack}>
        Back to scan methods
      </Button>
      <Card title="Use Live Position" icon={LocateFixed}>
        <p className="text-sm text-muted-foreground">
          GPS checkpoints compare your live officer location against the checkpoint coordinates configured for this
          site.
        </p>
        <p role="status" className="my-3 font-mono text-sm">
          {isAcquiring ? 'Acquiring live GPS fix...' : fix ? `Current fix ${accuracy}` : 'Current fix unavailable'}
        </p>
        {error && (
          <Notice tone="warning" className="mb-3">
            {error}
          </Notice>
        )}
        <Button icon={RotateCw} disabled={isAcquiring} onClick={gps.acquire}>
          {isAcquiring ? 'Acquiring...' : 'Retry GPS'}
        </Button>
      </Card>
      <Card isFlush>
        <List>
          {rows.map((row) => (
            <ListRow
              key={row.checkpoint.id}
              leading={<MapPin className="size-5 shrink-0 text-primary" />}
              title={row.checkpoint.name}
              // Whole: it says how far off the officer is. That a scan is verified would read as if it were recorded.
              description={
                <span className="whitespace-normal">
                  {fix && row.verification.withinRange ? 'Tap to record the scan' : row.verification.message}
                </span>
              }
              trailing={<Distance row={row} hasFix={fix !== null} />}
              onClick={() => gps.choose(row)}
            />
          ))}
        </List>
      </Card>
    </div>
  )
}

function Distance({ row: { verification, distanceMeters }, hasFix }: { row: GpsCheckpointRow; hasFix: boolean }) {
  const isInRange = hasFix && verification.withinRange
  return (
    <span className="flex flex-col items-end gap-1 text-xs">
      <Badge variant={isInRange ? 'success' : 'warning'}>
        {!hasFix ? 'No GPS Fix' : isInRange ? 'In Range' : 'Outside Radius'}
      </Badge>
      <span className="font-mono text-muted-foreground">
        {distanceMeters === null ? 'Distance unavailable' : `${Math.round(distanceMeters)}m away`}
      </span>
    </span>
  )
}
