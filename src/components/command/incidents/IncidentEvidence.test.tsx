import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { getSignedUrl } from '../../../services/storageService'
import { IncidentEvidence } from './IncidentEvidence'

vi.mock('../../../services/storageService', () => ({
  getSignedUrl: vi.fn(),
  generateVideoThumbnail: async () => null,
}))

it('plays a video of an incident that has been open for longer than its address is valid', async () => {
  vi.mocked(getSignedUrl).mockResolvedValue('https://files.test/first')
  render(<IncidentEvidence photos={[]} videos={['clip.mp4']} />)
  const tile = await screen.findByRole('button', { name: /Video preview 1/ })

  vi.mocked(getSignedUrl).mockResolvedValue('https://files.test/renewed')
  fireEvent.click(tile)
  await vi.waitFor(() => expect(document.querySelector('video')?.src).toBe('https://files.test/renewed'))
})
