/** A stored code as people read it: "CRITICAL" is "Critical". */
export function toWord(code: string): string {
  return code.charAt(0).toUpperCase() + code.slice(1).toLowerCase()
}
