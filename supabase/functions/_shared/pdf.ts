import pdfMake from 'pdfmake'
import fontFiles from 'pdfmake/build/vfs_fonts.js'
import type { Content, TDocumentDefinitions } from 'pdfmake/interfaces'

// Everything comes in with the definition: a text that looks like an address must never open a file or a connection.
pdfMake.setUrlAccessPolicy(() => false)
pdfMake.setLocalAccessPolicy(() => false)
pdfMake.addFonts({
  Roboto: {
    normal: readFont('Roboto-Regular.ttf'),
    bold: readFont('Roboto-Medium.ttf'),
    italics: readFont('Roboto-Italic.ttf'),
  },
})

export async function createPdf(definition: TDocumentDefinitions): Promise<Uint8Array<ArrayBuffer>> {
  return new Uint8Array(await pdfMake.createPdf(definition).getBuffer())
}

/** Whether the picture can be set at all: one broken file must not cost the whole document. */
export async function isDrawable(dataUrl: string): Promise<boolean> {
  const page: Content = { image: dataUrl, width: 10 }
  return createPdf({ content: page }).then(
    () => true,
    () => false,
  )
}

/** The bytes themselves, since a function on the platform has no files beside it. */
function readFont(name: string): Uint8Array {
  return Uint8Array.from(atob(fontFiles[name] ?? ''), (sign) => sign.charCodeAt(0))
}
