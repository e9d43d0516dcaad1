import { useMediaQuery } from '../../../controllers/useMediaQuery'
import { ADMIN_TOUR_STEPS, ADMIN_TOUR_STEPS_MOBILE } from './adminTourSteps'
import { GuidedTour } from './GuidedTour'

interface AdminTourProps {
  run: boolean
  onComplete: () => void
}

/** Shows a new administrator around the command centre. */
export function AdminTour(props: AdminTourProps) {
  // The sidebar is a drawer then, which the tour cannot point into.
  const isMobile = useMediaQuery('(width < 80rem)')
  // Another layout has other places to show: its tour starts anew.
  return isMobile ? (
    <GuidedTour key="mobile" steps={ADMIN_TOUR_STEPS_MOBILE} {...props} />
  ) : (
    <GuidedTour key="desktop" steps={ADMIN_TOUR_STEPS} {...props} />
  )
}
