import { BUTTON_LOOKS, BUTTON_SIZES, ICON_BUTTON_SIZES } from './buttonLooks'

/** The one look of all dialogs, as classes. A plain dialog needs none of them: `Dialog` wears them already. */
export const MODAL_STYLES = {
  MODAL_Z_INDEX: 'z-modal',
  ALERT_Z_INDEX: 'z-emergency',
  // Without a blur: it would be drawn anew for each letter typed in a dialog, and hardly shows through so dark a tint.
  MODAL_BACKDROP: 'bg-night/90',
  MODAL_BORDER_RADIUS: 'rounded-2xl',
  INPUT_BORDER_RADIUS: 'rounded-xl',
  MODAL_BORDER: 'border border-border',
  MODAL_HEADER: 'border-b bg-foreground/2 px-5 py-4',
  MODAL_BODY: 'p-5',
  MODAL_FOOTER: 'border-t bg-foreground/2 px-5 py-4',
  MODAL_ANIMATION_CENTER: 'animate-zoom-in',
  BACKDROP_ANIMATION: 'animate-fade-in',
  BUTTON_PRIMARY: `${BUTTON_LOOKS.primary} ${BUTTON_SIZES.md}`,
  BUTTON_SECONDARY: `${BUTTON_LOOKS.ghost} ${BUTTON_SIZES.md}`,
  BUTTON_DESTRUCTIVE: `${BUTTON_LOOKS.destructive} ${BUTTON_SIZES.md}`,
  BUTTON_CLOSE: `${BUTTON_LOOKS.ghost} ${ICON_BUTTON_SIZES.sm}`,
} as const

export const SHEET_STYLES = {
  DRAG_HANDLE: 'mx-auto h-1 w-9 rounded-full bg-border-strong',
} as const
