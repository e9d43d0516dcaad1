/** An id that follows from what it stands for, so that nothing is stored twice by another try, start or device. */
export async function createStableId(kind: string, ...subject: (string | number)[]): Promise<string> {
  const text = new TextEncoder().encode([kind, ...subject].join(' '))
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', text)).slice(0, 16)
  const digits = Array.from(digest, (byte) => byte.toString(16).padStart(2, '0')).join('')
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
}
