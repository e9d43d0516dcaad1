const SLICE = 0x8000

/** Slice by slice, since a call takes only so many arguments. */
export function encodeBase64(bytes: Uint8Array): string {
  let text = ''
  for (let i = 0; i < bytes.length; i += SLICE) text += String.fromCharCode(...bytes.subarray(i, i + SLICE))
  return btoa(text)
}

export function encodeBase64Utf8(text: string): string {
  return encodeBase64(new TextEncoder().encode(text))
}
