const UUID_PATTERN = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i

/** Whether the backend can take the text as an id; it refuses a whole request for one that it cannot. */
export function isUuid(text: string | null | undefined): text is string {
  return UUID_PATTERN.test(text ?? '')
}
