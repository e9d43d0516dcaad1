import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type TableWatch, watchTable } from '../services/backend/tableChanges'
import { useLiveList } from './useLiveList'

vi.mock('../services/backend/tableChanges')
vi.mock('../services/backendClient', async (load) => ({ ...(await load<object>()), isBackendConfigured: () => true }))

let watch: TableWatch<object> | null
const reload = vi.fn()
const receive = vi.fn()

beforeEach(() => {
  vi.useFakeTimers()
  reload.mockClear()
  receive.mockClear()
  vi.mocked(watchTable).mockImplementation((given) => {
    watch = given as TableWatch<object>
    return () => {
      watch = null
    }
  })
})
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

function open() {
  const tables = { channelName: 'notes', table: 'notes' }
  const hook = renderHook(
    ({ isReloading }) => {
      const list = { status: 'loaded', error: undefined, isReloading, reload } as const
      return useLiveList(tables, { list, receive })
    },
    { initialProps: { isReloading: false } },
  )
  act(() => watch?.onStatus?.('SUBSCRIBED'))
  return hook
}
function show(isVisible: boolean) {
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(isVisible ? 'visible' : 'hidden')
  act(() => void document.dispatchEvent(new Event('visibilitychange')))
}
const pass = (ms: number) => act(() => void vi.advanceTimersByTime(ms))
const change = (id: string) => ({ table: 'notes', eventType: 'INSERT', new: { id } }) as const

it('tells changes together, also while they never end', () => {
  open()
  for (let time = 0; time < 2000; time += 100) {
    watch?.onChange(change(`${time}`))
    pass(100)
  }
  expect(receive).toHaveBeenCalledTimes(4)
  expect(receive.mock.calls.flat(2)).toHaveLength(20)
  expect(reload).not.toHaveBeenCalled()
})

it('rests on a hidden page, and reads again when it is back', () => {
  open()
  watch?.onChange(change('a'))
  show(false)
  expect(watch).toBeNull()
  pass(3_600_000)
  expect(receive).not.toHaveBeenCalled()
  expect(reload).not.toHaveBeenCalled()
  show(true)
  expect(watch).not.toBeNull()
  expect(reload).toHaveBeenCalledTimes(1)
})

it('reads again when the line breaks, each minute until it is back, and then once more', () => {
  const { result: live } = open()
  act(() => watch?.onStatus?.('CHANNEL_ERROR'))
  act(() => watch?.onStatus?.('TIMED_OUT'))
  expect(live.current.status).toBe('error')
  expect(reload).toHaveBeenCalledTimes(1)
  pass(120_000)
  expect(reload).toHaveBeenCalledTimes(3)
  act(() => {
    watch?.onStatus?.('SUBSCRIBED')
    watch?.onChange()
  })
  expect(live.current.status).toBe('connected')
  expect(reload).toHaveBeenCalledTimes(4)
  pass(299_000)
  expect(reload).toHaveBeenCalledTimes(4)
})

it('lets a reading on a weak line end before the next', () => {
  const { rerender } = open()
  rerender({ isReloading: true })
  act(() => watch?.onChange())
  act(() => watch?.onChange())
  expect(reload).not.toHaveBeenCalled()
  rerender({ isReloading: false })
  expect(reload).toHaveBeenCalledTimes(1)
})
