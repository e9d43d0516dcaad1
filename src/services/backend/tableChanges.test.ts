import { beforeEach, expect, it, vi } from 'vitest'
import { watchTable } from './tableChanges'

const heard: Record<string, (message: object | string) => void> = {}
vi.mock('../backendClient', () => ({ backendClient: {} }))
vi.mock('./liveClient', () => {
  const channel = {
    on: (type: string, _: object, hear: (message: object | string) => void) => {
      heard[type] = hear
    },
    subscribe: (hear: (message: object | string) => void) => {
      heard.status = hear
    },
  }
  return { liveClient: { setAuth: async () => {}, channel: () => channel, removeChannel: async () => 'ok' } }
})
const tellStatus = (status: string) => heard.status?.(status)
const beginChanges = () => heard.system?.({ extension: 'postgres_changes', status: 'ok' })

const onChange = vi.fn()
beforeEach(async () => {
  watchTable({ channelName: 'sites', table: 'sites', onChange })
  await vi.waitFor(() => expect(heard.status).toBeDefined())
})

it('looks for what was missed when changes come again, which is some time after the channel is joined', () => {
  tellStatus('SUBSCRIBED')
  beginChanges()
  expect(onChange).not.toHaveBeenCalled()

  tellStatus('CHANNEL_ERROR')
  tellStatus('SUBSCRIBED')
  onChange.mockClear()
  beginChanges()
  expect(onChange, 'after a break of the line').toHaveBeenCalledTimes(1)
  beginChanges()
  expect(onChange, 'after one of the backend').toHaveBeenCalledTimes(2)
})
