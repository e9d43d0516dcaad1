/** One entry is one line: a line break inside would begin a section of its own, and two asterisks, as in "f**k", bold text. */
export function toLine(text: string): string {
  return text
    .replace(/\s+/g, ' ')
    .replace(/\*(?=\*)/g, '*\u200B')
    .trim()
}

/** The app puts the category in front of what people write: "[SAFETY] Wet floor". */
export function dropTag(text: string): string {
  return toLine(text).replace(/^\[[^\]]*\] ?/, '')
}
