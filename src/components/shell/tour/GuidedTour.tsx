import { type EventData, Joyride, STATUS } from 'react-joyride'
import { TourTooltip } from './TourTooltip'
import { TOUR_FLOATER_PROPS, TOUR_LOCALE, TOUR_STYLES } from './tourOptions'
import type { TourStep } from './tourStep'

interface GuidedTourProps {
  steps: TourStep[]
  run: boolean
  /** The last step was left, or the tour was skipped. */
  onComplete: () => void
  /** The page stays where it is while the tour runs. */
  isScrollLocked?: boolean
}

/** Shows the places of a screen one after another. */
export function GuidedTour({ steps, run, onComplete, isScrollLocked = false }: GuidedTourProps) {
  function follow({ type, status }: EventData) {
    if (type === 'tour:end' && (status === STATUS.FINISHED || status === STATUS.SKIPPED)) onComplete()
  }
  return (
    <Joyride
      steps={steps}
      run={run}
      continuous
      options={{
        ...TOUR_STYLES,
        ...TOUR_FLOATER_PROPS.options,
        showProgress: true,
        skipBeacon: true,
        skipScroll: isScrollLocked,
        buttons: ['back', 'primary', 'skip'],
      }}
      styles={TOUR_FLOATER_PROPS.styles}
      locale={TOUR_LOCALE}
      tooltipComponent={TourTooltip}
      onEvent={follow}
    />
  )
}
