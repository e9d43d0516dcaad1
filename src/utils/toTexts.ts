/** Metadata are free: a single text may stand where a list belongs. */
export function toTexts(value: unknown): string[] {
  return [value].flat().filter((text): text is string => typeof text === 'string' && text !== '')
}
