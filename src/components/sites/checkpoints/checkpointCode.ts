import { encode } from 'uqr'
import type { Checkpoint } from '../../../types/site'
import { ValidationError } from '../../../utils/errors'
import { getWebAppUrl } from '../../../utils/webAppUrl'

/** Light modules around the code, without which scanners do not find it. */
const QUIET_ZONE = 4

/** What a checkpoint's label says. Printed labels hang for years: no part of it may change. */
export function buildScanLink({ id, name }: Checkpoint, siteId: string | undefined): string {
  const origin = getWebAppUrl()
  if (!siteId) throw new ValidationError('Save the site first: its codes name it.', 'Site')
  if (!origin) throw new ValidationError('The web address that the code must name is not set up.', 'Web address')
  const [cp, site, label] = [id, siteId, name].map(encodeURIComponent)
  return `${origin}/scan?cp=${cp}&site=${site}&name=${label}`
}

/** A square PNG image as a data URL, dark on white in every theme. */
export function drawQrCode(text: string, widthPx: number): string {
  const { data: modules, size } = encode(text, { ecc: 'M', border: QUIET_ZONE })
  const canvas = document.createElement('canvas')
  canvas.width = widthPx
  canvas.height = widthPx
  const context = canvas.getContext('2d')
  if (!context) throw new Error('This browser cannot draw the code.')
  context.fillStyle = '#fff'
  context.fillRect(0, 0, widthPx, widthPx)
  context.fillStyle = '#000'
  // Whole pixels keep the edges sharp.
  const edge = (module: number) => Math.round((module * widthPx) / size)
  modules.forEach((row, y) => {
    row.forEach((isDark, x) => {
      if (isDark) context.fillRect(edge(x), edge(y), edge(x + 1) - edge(x), edge(y + 1) - edge(y))
    })
  })
  return canvas.toDataURL('image/png')
}
