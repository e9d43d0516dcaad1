import { useSyncExternalStore } from 'react'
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

/**
 * Shows the places of a screen one after another. It waits while a dialog is open: whoever has begun to report something is in
 * a hurry, and a tap on the tour would close that dialog.
 */
export function GuidedTour({ steps, run, onComplete, isScrollLocked = false }: GuidedTourProps) {
  const isBehindDialog = useSyncExternalStore(watchDialogs, hasDialog)
  function follow({ type, status }: EventData) {
    if (type === 'tour:end' && (status === STATUS.FINISHED || status === STATUS.SKIPPED)) onComplete()
  }
  return (
    <Joyride
      steps={steps}
      run={run && !isBehindDialog}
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

const hasDialog = () => document.querySelector('[role="dialog"]') !== null

function watchDialogs(onChange: () => void): () => void {
  const observer = new MutationObserver(onChange)
  // Dialogs stand beside the app.
  observer.observe(document.body, { childList: true })
  return () => observer.disconnect()
}
