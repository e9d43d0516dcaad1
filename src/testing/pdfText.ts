import { inflateSync } from 'node:zlib'

/** The words of a PDF as this product makes them: texts stand there as numbers of each font's own letters. */
export function readPdfText(pdf: Buffer): string {
  const objects = new Map<string, string>()
  for (const [, id = '', body = ''] of pdf.toString('latin1').matchAll(/(\d+) 0 obj\n(.*?)\nendobj/gs)) {
    const [dictionary = '', stream = ''] = body.split(/(?<=>>)\nstream\n/)
    const packed = Buffer.from(stream.replace(/\nendstream$/, ''), 'latin1')
    objects.set(id, /FlateDecode/.test(dictionary) && !/Image/.test(dictionary) ? `${inflateSync(packed)}` : body)
  }
  const everything = [...objects.values()].join('\n')
  const letters = new Map<string, string[]>()
  for (const [, font = '', id = ''] of everything.matchAll(/\/(F\d+) (\d+) 0 R/g)) {
    const [, map = ''] = /\/ToUnicode (\d+) 0 R/.exec(objects.get(id) ?? '') ?? []
    const lists = [...(objects.get(map) ?? '').matchAll(/\[(.*?)\]/gs)].map(([, list = '']) => list)
    letters.set(
      font,
      [...lists.join(' ').matchAll(/<([^>]*)>/g)].map(([, code = '']) => readLetters(code)),
    )
  }
  let text = ''
  let font: string[] = []
  for (const [, name, run] of everything.matchAll(/\/(F\d+) [\d.]+ Tf|\[([^\]]*)\] TJ/g)) {
    if (name) font = letters.get(name) ?? []
    const codes = [...(run ?? '').matchAll(/<([^>]*)>/g)].flatMap(([, hex = '']) => hex.match(/..../g) ?? [])
    text += `${codes.map((code) => font[Number.parseInt(code, 16)]).join('')} `
  }
  return text
}

function readLetters(code: string): string {
  return String.fromCharCode(...(code.match(/..../g) ?? []).map((unit) => Number.parseInt(unit, 16)))
}
