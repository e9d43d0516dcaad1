import { act, renderHook, waitFor } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { askAdminAgent, fetchAdminChatHistory, getActiveConversationId } from '../../../services/agentService'
import { useAgentChat } from './useAgentChat'

vi.mock('../../../services/agentService')

const OLD = { id: 'm', role: 'assistant' as const, content: 'Old', createdAt: new Date(), conversationId: 'c' }

it('restores the latest conversation, and goes on in it', async () => {
  vi.mocked(getActiveConversationId).mockResolvedValue('c')
  vi.mocked(fetchAdminChatHistory).mockResolvedValue([OLD])
  vi.mocked(askAdminAgent).mockResolvedValue({ response: 'Fine', mode: 'fallback' })
  const { result } = renderHook(() => useAgentChat('me'))
  await waitFor(() => expect(result.current.messages).toMatchObject([{ role: 'agent', mode: 'primary' }]))
  await act(async () => {
    result.current.send(' How? ')
    result.current.send(' How? ')
    result.current.send('   ')
  })
  expect(askAdminAgent).toHaveBeenCalledExactlyOnceWith(' How? ', 'c')
  expect(result.current.messages.map(({ content }) => content)).toEqual(['Old', ' How? ', 'Fine'])
  expect(result.current.lastMode).toBe('fallback')
})

it('never lets late history take the place of a conversation that has begun', async () => {
  let arrive = (_: (typeof OLD)[]) => {}
  vi.mocked(getActiveConversationId).mockResolvedValue('c')
  vi.mocked(fetchAdminChatHistory).mockReturnValue(
    new Promise((done) => {
      arrive = done
    }),
  )
  vi.mocked(askAdminAgent).mockResolvedValue({ response: 'Fine', mode: 'primary' })
  const { result } = renderHook(() => useAgentChat('me'))
  await act(async () => result.current.send('New'))
  await act(async () => arrive([OLD]))
  expect(result.current.messages.map(({ content }) => content)).toEqual(['New', 'Fine'])
})
