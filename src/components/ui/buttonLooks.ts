const BASE =
  'base:relative inline-flex shrink-0 items-center justify-center gap-2 rounded-xl text-button uppercase base:whitespace-nowrap enlarged:max-w-full enlarged:whitespace-normal select-none touch-manipulation transition ' +
  'active:scale-[0.97] disabled:cursor-not-allowed disabled:opacity-50 disabled:active:scale-100 aria-disabled:cursor-progress aria-disabled:opacity-70'

/** A fill that can't be pressed gives up its colour, not its words: they often say what is still missing. */
const FILL = `${BASE} hover-sheen shadow-sm hover:brightness-110 disabled:bg-foreground/8! disabled:text-muted-foreground! disabled:opacity-100 disabled:shadow-none disabled:hover:brightness-100`

export const BUTTON_LOOKS = {
  /** The one main action of a screen. */
  primary: `${FILL} bg-primary-strong text-white dark:bg-primary dark:text-primary-foreground`,
  secondary: `${BASE} hover-sheen border border-border-strong bg-card hover:bg-muted`,
  /** Cyan without the fill, beside a screen's main action. */
  outline: `${BASE} border border-primary/70 bg-primary/10 text-primary hover:bg-primary/20`,
  ghost: `${BASE} base:text-muted-foreground hover:bg-foreground/5 hover:text-foreground`,
  /** In place of the main action where something is not as it should be, and does not stand in the way. */
  warning: `${FILL} bg-warning text-primary-foreground`,
  destructive: `${FILL} bg-destructive-strong text-white`,
  /** Where a list offers the same for each entry. */
  destructiveOutline: `${BASE} border border-destructive/70 text-destructive hover:bg-destructive/10`,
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
