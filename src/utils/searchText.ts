/** For searches: phones write "O’Neil" and leave a blank behind a proposed word, computers write "O'Neil". */
export function toSearchText(text: string): string {
  return text.trim().toLowerCase().replace(/[‘’]/g, "'").replace(/[“”]/g, '"')
}
