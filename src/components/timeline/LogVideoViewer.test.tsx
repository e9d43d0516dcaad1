import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { LogVideoViewer } from './LogVideoViewer'

it('offers the controls on phones that load no picture before a press', () => {
  render(<LogVideoViewer src="https://files.test/gate.mov" onClose={vi.fn()} />)
  const video = document.querySelector('video') as HTMLVideoElement
  expect(screen.queryByText('Loading Video')).not.toBeNull()
  fireEvent.loadedMetadata(video)
  expect(screen.queryByText('Loading Video')).toBeNull()
  expect(video.controls).toBe(true)
})
