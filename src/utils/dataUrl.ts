const MARK = ';base64,'

/** The file in a data URL, or null when the text is none. Throws when its content is not valid Base64. */
export function decodeDataUrl(dataUrl: string): Blob | null {
  const mark = dataUrl.indexOf(MARK)
  if (!dataUrl.startsWith('data:') || mark < 0) return null
  const content = atob(dataUrl.slice(mark + MARK.length))
  const bytes = new Uint8Array(content.length)
  for (let i = 0; i < content.length; i++) bytes[i] = content.charCodeAt(i)
  // Recorders add their codecs to the type, which no bucket lists.
  const [type] = dataUrl.slice('data:'.length, mark).split(';')
  return new Blob([bytes], { type })
}

export function encodeDataUrl(file: Blob): Promise<string> {
  return new Promise((done, fail) => {
    const reader = new FileReader()
    reader.onload = () => done(String(reader.result))
    reader.onerror = () => fail(reader.error ?? new Error('The file could not be read'))
    reader.readAsDataURL(file)
  })
}
