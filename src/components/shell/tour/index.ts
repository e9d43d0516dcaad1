/** The guided tours. Load them lazily: their library serves nothing else. */
export { AdminTour } from './AdminTour'
export { GuidedTour } from './GuidedTour'
export { TourTooltip } from './TourTooltip'
export { TOUR_FLOATER_PROPS, TOUR_LOCALE, TOUR_STYLES } from './tourOptions'
export { type TourStep, TourStepBody } from './tourStep'
