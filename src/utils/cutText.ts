/** The beginning of a text, never with half an emoji at its end: the database refuses whatever holds one. */
export function cutText(text: string, maxLength: number): string {
  return text.slice(0, maxLength).replace(/[\uD800-\uDBFF]$/, '')
}
