const BASE =
  'base:relative inline-flex shrink-0 items-center justify-center gap-2 rounded-xl text-button uppercase base:whitespace-nowrap enlarged:max-w-full enlarged:whitespace-normal select-none touch-manipulation transition ' +
  'active:scale-[0.97] disabled:cursor-not-allowed disabled:opacity-50 disabled:active:scale-100 aria-disabled:cursor-progress aria-disabled:opacity-70'

export const BUTTON_LOOKS = {
  /** The one main action of a screen. */
  primary: `${BASE} hover-sheen bg-primary-strong text-white shadow-sm hover:brightness-110 dark:bg-primary dark:text-primary-foreground`,
  secondary: `${BASE} hover-sheen border border-border-strong bg-card hover:bg-muted`,
  /** Cyan without the fill, beside a screen's main action. */
  outline: `${BASE} border border-primary/70 bg-primary/10 text-primary hover:bg-primary/20`,
  ghost: `${BASE} base:text-muted-foreground hover:bg-foreground/5 hover:text-foreground`,
  /** In place of the main action where something is not as it should be, and does not stand in the way. */
  warning: `${BASE} hover-sheen bg-warning text-primary-foreground shadow-sm hover:brightness-110`,
  destructive: `${BASE} hover-sheen bg-destructive-strong text-white shadow-sm hover:brightness-110`,
  link: `${BASE} text-primary underline-offset-4 hover:underline`,
}
export type ButtonVariant = keyof typeof BUTTON_LOOKS

/** Small ones are for a mouse; under a finger they grow. */
export const BUTTON_SIZES = {
  sm: 'min-h-9 px-3 pointer-coarse:min-h-11',
  md: 'min-h-11 px-4',
  lg: 'min-h-14 px-6',
}
export const ICON_BUTTON_SIZES = {
  sm: 'size-9 pointer-coarse:size-11',
  md: 'size-11',
  lg: 'size-12',
}
export type ButtonSize = keyof typeof BUTTON_SIZES
