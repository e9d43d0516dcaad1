import { TriangleAlert, X } from 'lucide-react'
import type { AdminAlert } from '../../types/alert'
import { findAlertPath, isMailed } from '../../utils/adminAlerts'
import { classNames } from '../../utils/classNames'
import { Badge } from '../ui/Badge'
import { Button, IconButton } from '../ui/Button'
import { MotionDiv } from '../ui/MotionDiv'
import { FROM_RIGHT_MOTION } from '../ui/motionPresets'

interface AlertPopUpProps {
  alert: AdminAlert
  onOpen: (alert: AdminAlert) => void
  onClose: () => void
}

/** The newest unread alert, for a moment. */
export function AlertPopUp({ alert, onOpen, onClose }: AlertPopUpProps) {
  const isOvertime = (alert.type as string) === 'OVERTIME'
  return (
    <MotionDiv {...FROM_RIGHT_MOTION} className="pointer-events-auto shrink-0">
      <div
        role="alert"
        className={classNames(
          'flex items-start gap-3 rounded-2xl border bg-raised py-3 pr-2 pl-4 shadow-raised',
          isOvertime ? 'border-destructive/60' : 'border-warning/60',
        )}
      >
        <TriangleAlert
          aria-hidden
          className={classNames('mt-0.5 size-5 shrink-0', isOvertime ? 'text-destructive' : 'text-warning')}
        />
        <div className="min-w-0 flex-1">
          <Badge size="sm" variant={isOvertime ? 'danger' : 'warning'}>
            {alert.type} ALERT
          </Badge>
          <p className="mt-1.5 line-clamp-4 text-sm font-bold wrap-anywhere">{alert.details}</p>
          {isMailed(alert) && <p className="mt-1 text-sm text-muted-foreground">Email sent to Admin.</p>}
          {findAlertPath(alert) && (
            <Button variant="link" size="sm" className="-mb-1 -ml-3" onClick={() => onOpen(alert)}>
              View details
            </Button>
          )}
        </div>
        <IconButton icon={X} label="Close alert" size="sm" onClick={onClose} />
      </div>
    </MotionDiv>
  )
}
