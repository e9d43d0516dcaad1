const BASE =
  'inline-flex shrink-0 items-center justify-center gap-2 base:whitespace-nowrap font-semibold select-none touch-manipulation transition ' +
  'active:scale-[0.97] disabled:cursor-not-allowed disabled:opacity-50 disabled:active:scale-100 aria-disabled:cursor-progress aria-disabled:opacity-70'

export const BUTTON_LOOKS = {
  primary: `${BASE} bg-primary text-primary-foreground shadow-sm hover:brightness-110`,
  secondary: `${BASE} border border-border-strong bg-card hover:bg-muted`,
  ghost: `${BASE} text-muted-foreground hover:bg-foreground/5 hover:text-foreground`,
  destructive: `${BASE} bg-destructive-strong text-white shadow-sm hover:brightness-110`,
}
export type ButtonVariant = keyof typeof BUTTON_LOOKS

/** Small ones are for a mouse; under a finger they grow. */
export const BUTTON_SIZES = {
  sm: 'min-h-9 rounded-lg px-3 text-sm pointer-coarse:min-h-11',
  md: 'min-h-11 rounded-xl px-4 text-sm',
  lg: 'min-h-12 rounded-xl px-6 text-base',
}
export const ICON_BUTTON_SIZES = {
  sm: 'size-9 rounded-lg pointer-coarse:size-11',
  md: 'size-11 rounded-xl',
  lg: 'size-12 rounded-xl',
}
export type ButtonSize = keyof typeof BUTTON_SIZES
