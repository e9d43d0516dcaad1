import { Filesystem } from '@capacitor/filesystem'
import { expect, test, vi } from 'vitest'
import { buildReportFileName, saveReportFile } from './reportDownload'

const isNativeApp = vi.hoisted(() => vi.fn(() => false))
vi.mock('../../utils/deviceDetection', async (load) => ({ ...(await load<object>()), isNativeApp }))
vi.mock('@capacitor/filesystem', async (load) => ({
  ...(await load<object>()),
  Filesystem: { checkPermissions: vi.fn(), requestPermissions: vi.fn(), writeFile: vi.fn() },
}))

test.each([
  ['Night  Shift/A', new Date('2024-03-05T12:00:00Z'), 'ShiftReport_Night_ShiftA_2024-03-05.pdf'],
  ['  <>  ', new Date('2024-03-05T23:30:00-08:00'), 'ShiftReport_Guard_2024-03-06.pdf'],
  [undefined, Number.NaN, `ShiftReport_Guard_${new Date().toISOString().slice(0, 10)}.pdf`],
])('names the file of %j', (name, date, fileName) => {
  expect(buildReportFileName('ShiftReport', name, date, 'pdf')).toBe(fileName)
})

/** The document's own reader does not take the network's files. */
class FileReader {
  result = ''
  onload = () => {}
  async readAsDataURL(blob: Blob) {
    this.result = `data:${blob.type};base64,${Buffer.from(await blob.arrayBuffer()).toString('base64')}`
    this.onload()
  }
}

test('the phone keeps texts as texts and bytes as Base64, once the storage is granted', async () => {
  vi.stubGlobal('FileReader', FileReader)
  isNativeApp.mockReturnValue(true)
  vi.mocked(Filesystem.checkPermissions).mockResolvedValue({ publicStorage: 'prompt' })
  vi.mocked(Filesystem.requestPermissions).mockResolvedValueOnce({ publicStorage: 'denied' })
  const page = { filename: 'a.html', mimeType: 'text/html', content: '<p>é</p>', encoding: 'utf8' as const }
  await expect(saveReportFile(page)).rejects.toThrow('Storage permission is required to save reports on this device.')

  vi.mocked(Filesystem.requestPermissions).mockResolvedValue({ publicStorage: 'granted' })
  vi.mocked(Filesystem.writeFile).mockResolvedValue({ uri: 'file:///a' })
  expect(await saveReportFile(page)).toEqual({
    mode: 'native',
    uri: 'file:///a',
    locationLabel: 'Documents/VuduvevaDazov/Reports',
  })
  await saveReportFile({ ...page, filename: 'Gate 3/4.csv', mimeType: 'text/csv', content: 'Zoë' })
  await saveReportFile({ filename: 'a.pdf', mimeType: 'application/pdf', content: new Uint8Array([37, 80, 68, 70]) })
  expect(
    vi.mocked(Filesystem.writeFile).mock.calls.map(([{ path, data, encoding }]) => [path, data, encoding]),
  ).toEqual([
    ['VuduvevaDazov/Reports/a.html', '<p>é</p>', 'utf8'],
    ['VuduvevaDazov/Reports/Gate 34.csv', '\uFEFFZoë', 'utf8'],
    ['VuduvevaDazov/Reports/a.pdf', 'JVBERg==', undefined],
  ])
})
