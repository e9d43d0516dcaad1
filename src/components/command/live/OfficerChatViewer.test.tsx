import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { fetchOfficerChat } from '../../../services/liveOperationsService'
import { getChatImageUrls, getSignedUrl } from '../../../services/storageService'
import { LogEntryType } from '../../../types/log'
import { OfficerChatViewer } from './OfficerChatViewer'

vi.mock('../../../services/liveOperationsService', async (load) => ({ ...(await load()), fetchOfficerChat: vi.fn() }))
vi.mock('../../../services/storageService')

afterEach(cleanup)

it('shows the photos of an entry, be it one or several', async () => {
  const image = { type: LogEntryType.IMAGE, content: 'Broken lamp', timestamp: new Date().toISOString() }
  vi.mocked(fetchOfficerChat).mockResolvedValue([
    { ...image, id: 'one', metadata: { storagePath: 'a', imageCount: 1 } },
    { ...image, id: 'two', metadata: { storagePaths: ['b', 'c'], imageCount: 2 } },
  ])
  vi.mocked(getChatImageUrls).mockImplementation(async (paths) => paths.map((path) => `https://files.test/${path}`))
  render(<OfficerChatViewer isOpen onClose={() => {}} officerId="ann" officerName="Ann" />)
  await vi.waitFor(() => expect(screen.getAllByRole('link')).toHaveLength(3))
  const links = screen.getAllByRole('link').map((link) => link.getAttribute('href'))
  expect(links).toEqual(['a', 'b', 'c'].map((path) => `https://files.test/${path}`))
})

it('plays the videos of an entry, and says which files have not arrived', async () => {
  const filmed = { type: LogEntryType.IMAGE, timestamp: new Date().toISOString() }
  vi.mocked(fetchOfficerChat).mockResolvedValue([
    {
      ...filmed,
      id: 'film',
      content: '1 Video Uploaded: "Smoke"',
      metadata: { storagePaths: [], imageCount: 0, videoStoragePaths: ['smoke.mp4'], videoCount: 1 },
    },
    { ...filmed, id: 'waiting', content: 'Image Uploaded: "Gate"', metadata: { imageCount: 1, isUploadPending: true } },
  ])
  vi.mocked(getSignedUrl).mockImplementation(async (_bucket, path) => `https://files.test/${path}`)
  render(<OfficerChatViewer isOpen onClose={() => {}} officerId="ann" officerName="Ann" />)
  await screen.findByRole('button', { name: 'Play video 1' })
  screen.getByText("Some files are still on the officer's phone.")
  expect(screen.queryByText(/image\(s\) attached/)).toBeNull()
})

it("doesn't take an officer's note about the supervisor for the assistant's words", async () => {
  const content = 'Supervisor: Dan Moss, came by at 2'
  vi.mocked(fetchOfficerChat).mockResolvedValue([
    { id: 'note', type: LogEntryType.OBSERVATION, content, timestamp: new Date().toISOString(), metadata: {} },
  ])
  render(<OfficerChatViewer isOpen onClose={() => {}} officerId="ann" officerName="Ann" />)
  await screen.findByText(content)
  expect(screen.queryByText('AI Assistant')).toBeNull()
})
