import { expect, it, vi } from 'vitest'
import { HOUR_MS } from '../../../config/constants'
import { raiseAlertSurely } from '../../../services/adminAlertService'
import { reportOffSiteEnd } from './reportOffSiteEnd'

vi.mock('../../../services/adminAlertService')

type Given = Parameters<typeof reportOffSiteEnd>

it.each([
  ['that ends now', null, false],
  ['that ended some minutes ago', 0.2, false],
  ['that was forgotten', 5, true],
])('says of a watch %s whether it is long over', async (shiftId, hoursAgo, isLongOver) => {
  const shift = { shiftId, siteName: 'Mill', guard: { id: 'ann', name: 'Ann' } } as unknown as Given[0]
  const figures = { endLocation: { status: 'off_site', distance: 4200 }, hours: '8' } as unknown as Given[1]
  await reportOffSiteEnd(shift, figures, undefined, hoursAgo && Date.now() - hoursAgo * HOUR_MS)
  const [alert] = vi.mocked(raiseAlertSurely).mock.lastCall ?? []
  expect(alert?.metadata?.isLongOver ?? false).toBe(isLongOver)
})
