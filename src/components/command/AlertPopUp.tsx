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
  /** A card above says the same at length: on phones this one keeps to two lines. */
  isRepeated: boolean
  onOpen: (alert: AdminAlert) => void
  onClose: () => void
}

/** The newest unread alert, for a moment. */
export function AlertPopUp({ alert, isRepeated, onOpen, onClose }: AlertPopUpProps) {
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
        <div
          className={classNames(
            'min-w-0 flex-1',
            isRepeated && 'max-sm:flex max-sm:flex-wrap max-sm:-mr-3 max-sm:items-center max-sm:gap-x-2',
          )}
        >
          <Badge size="sm" variant={isOvertime ? 'danger' : 'warning'}>
            {alert.type} ALERT
          </Badge>
          <p
            className={classNames(
              'mt-1.5 text-sm font-bold',
              isRepeated
                ? 'max-sm:order-last max-sm:basis-full max-sm:truncate sm:line-clamp-4'
                : 'line-clamp-4 wrap-anywhere',
            )}
          >
            {alert.details}
          </p>
          {isMailed(alert) && (
            <p className={classNames('text-sm text-muted-foreground sm:mt-1', isRepeated && 'max-sm:text-xs')}>
              Email sent to Admin.
            </p>
          )}
          {findAlertPath(alert) && (
            <Button
              variant="link"
              size="sm"
              className={classNames('-mb-1 -ml-3', isRepeated && 'max-sm:hidden')}
              onClick={() => onOpen(alert)}
            >
              View details
            </Button>
          )}
        </div>
        <IconButton icon={X} label="Close alert" size="sm" onClick={onClose} />
      </div>
    </MotionDiv>
  )
}
