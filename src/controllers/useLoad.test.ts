import { act, renderHook } from '@testing-library/react'
import { expect, it } from 'vitest'
import { useLoad } from './useLoad'

/** A load whose answers the test gives, in any order. */
function createLoads() {
  const requests: { input: string; answer: (data: string) => Promise<void>; fail: (error: Error) => Promise<void> }[] =
    []
  const load = (input: string) =>
    new Promise<string>((resolve, reject) => {
      requests.push({
        input,
        answer: (data) => act(async () => resolve(data)),
        fail: (error) => act(async () => reject(error)),
      })
    })
  const request = (index: number) => requests[index] ?? expect.fail(`There is no request ${index}`)
  return { load, requests, request }
}

function start() {
  const loads = createLoads()
  const hook = renderHook(({ input }) => useLoad(() => loads.load(input), [input]), { initialProps: { input: 'a' } })
  return { ...loads, ...hook }
}

it('drops an answer whose inputs are no longer current', async () => {
  const { result, rerender, request } = start()
  rerender({ input: 'b' })
  await request(1).answer('data of b')
  await request(0).answer('data of a')
  expect(result.current).toMatchObject({ status: 'loaded', data: 'data of b' })
})

it('shows nothing of the older inputs while the new ones load', async () => {
  const { result, rerender, request } = start()
  await request(0).answer('data of a')
  rerender({ input: 'b' })
  expect(result.current.status).toBe('loading')
  expect(result.current.data).toBeUndefined()
})

it('fails, and loads on retry', async () => {
  const { result, request } = start()
  const error = new Error('no rows')
  await request(0).fail(error)
  expect(result.current).toMatchObject({ status: 'failed', error })
  act(() => void result.current.reload())
  expect(result.current.status).toBe('loading')
  await request(1).answer('data')
  expect(result.current).toMatchObject({ status: 'loaded', data: 'data' })
})

it('keeps its data through a reload that fails, and tells the failure', async () => {
  const { result, request } = start()
  await request(0).answer('data')
  act(() => void result.current.reload())
  expect(result.current).toMatchObject({ status: 'loaded', data: 'data', isReloading: true })
  const error = new Error('offline')
  await request(1).fail(error)
  expect(result.current).toMatchObject({ status: 'loaded', data: 'data', isReloading: false, error })
})

it('does not let an answer asked for earlier undo a change, and settles however many come', async () => {
  const { result, request, requests } = start()
  const rename = (data: string) => data.replace('old', 'renamed')
  act(() => result.current.updateData(rename))
  await request(0).answer('old')
  expect(result.current.data).toBe('renamed')
  act(() => void result.current.reload())
  act(() => result.current.updateData((data) => data.replace('renamed', 'moved')))
  expect(result.current.data).toBe('moved')
  await request(1).answer('renamed')
  expect(result.current.data).toBe('moved')
  expect(requests).toHaveLength(2)
})
