import { useEffect, useState } from 'react'
import { ADMIN_TOUR_STEPS, ADMIN_TOUR_STEPS_MOBILE } from './adminTourSteps'
import { GuidedTour } from './GuidedTour'

interface AdminTourProps {
  run: boolean
  onComplete: () => void
}

/** Shows a new administrator around the command centre. */
export function AdminTour(props: AdminTourProps) {
  const isMobile = useMobileLayout()
  // Another layout has other places to show: its tour starts anew.
  return isMobile ? (
    <GuidedTour key="mobile" steps={ADMIN_TOUR_STEPS_MOBILE} {...props} />
  ) : (
    <GuidedTour key="desktop" steps={ADMIN_TOUR_STEPS} {...props} />
  )
}

/** Whether the sidebar is a drawer, which the tour cannot point into. */
function useMobileLayout(): boolean {
  const [isMobile, setIsMobile] = useState(() => window.innerWidth < 1280)

  useEffect(() => {
    const query = window.matchMedia('(max-width: 1279px)')
    const follow = () => setIsMobile(query.matches)
    follow()
    query.addEventListener('change', follow)
    return () => query.removeEventListener('change', follow)
  }, [])

  return isMobile
}
