import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { generateVideoThumbnail, getSignedUrl } from '../../../services/storageService'
import { IncidentEvidence } from './IncidentEvidence'

vi.mock('../../../services/storageService', () => ({
  getSignedUrl: vi.fn(),
  generateVideoThumbnail: vi.fn(async () => null),
}))

afterEach(cleanup)

it('plays a video of an incident that has been open for longer than its address is valid', async () => {
  vi.mocked(getSignedUrl).mockResolvedValue('https://files.test/first')
  render(<IncidentEvidence photos={[]} videos={['clip.mp4']} />)
  const tile = await screen.findByRole('button', { name: /Video preview 1/ })

  vi.mocked(getSignedUrl).mockResolvedValue('https://files.test/renewed')
  fireEvent.click(tile)
  await vi.waitFor(() => expect(document.querySelector('video')?.src).toBe('https://files.test/renewed'))
})

it('loads no video anew for its small picture when a photo is opened', async () => {
  vi.mocked(getSignedUrl).mockImplementation(async (_bucket, path) => `https://files.test/${path}`)
  render(<IncidentEvidence photos={['gate.jpg']} videos={['clip.mp4']} />)
  const tile = await screen.findByRole('button', { name: /Evidence 1/ })
  vi.mocked(generateVideoThumbnail).mockClear()
  await act(async () => void fireEvent.click(tile))
  expect(generateVideoThumbnail).not.toHaveBeenCalled()
})

it('leaves the controls free on phones that load no picture of a video before a press', async () => {
  vi.mocked(getSignedUrl).mockResolvedValue('https://files.test/clip')
  render(<IncidentEvidence photos={[]} videos={['clip.mp4']} />)
  fireEvent.click(await screen.findByRole('button', { name: /Video preview 1/ }))
  expect(screen.queryByText('Loading Video')).not.toBeNull()
  fireEvent.loadedMetadata(document.querySelector('video') as HTMLVideoElement)
  expect(screen.queryByText('Loading Video')).toBeNull()
})
