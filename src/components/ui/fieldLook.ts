/** One look for everything that takes an entry: text, search, selection. */
export const FIELD_LOOK =
  'rounded-xl border border-border-strong bg-field text-sm text-ellipsis transition-colors outline-none hover:border-muted-foreground ' +
  'focus:border-primary focus:ring-3 focus:ring-primary/25 ' +
  'aria-invalid:border-destructive aria-invalid:focus:ring-destructive/25 ' +
  'disabled:cursor-not-allowed disabled:opacity-50'
