import type { Locale, Options, Props } from 'react-joyride'

// The tour is drawn in the page, where style variables do not reach into its drawn overlay.
const CARD = '#0a0e17'

export const TOUR_STYLES: Partial<Options> = {
  arrowColor: CARD,
  backgroundColor: CARD,
  overlayColor: 'rgba(0, 0, 0, 0.82)',
  primaryColor: '#06b6d4',
  textColor: '#e2e8f0',
  spotlightRadius: 16,
  // Above every layer of the app but calls for help.
  zIndex: 490,
}

export const TOUR_LOCALE: Locale = { back: 'Back', close: 'Close', last: 'Done', next: 'Next', skip: 'Skip' }

/** How the tooltip hangs on its target. */
export const TOUR_FLOATER_PROPS = {
  options: { arrowSize: 8, arrowBase: 16 },
  styles: { floater: { transition: 'none', filter: 'drop-shadow(0 8px 30px rgba(0, 0, 0, 0.5))' } },
} satisfies Partial<Props>
