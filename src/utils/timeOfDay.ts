/** The time of day as the device writes it. Made once: a phone takes a good part of a millisecond for each. */
export const CLOCK = new Intl.DateTimeFormat(undefined, { hour: '2-digit', minute: '2-digit' })
