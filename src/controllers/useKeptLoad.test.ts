import { act, renderHook } from '@testing-library/react'
import { expect, it } from 'vitest'
import { useKeptLoad } from './useKeptLoad'

/** Opens a screen with a list under this name; each load answers when the test says so. */
function open(name: string) {
  let request = { resolve: (_data: string) => {}, reject: (_error: Error) => {} }
  const load = (_search: string) =>
    new Promise<string>((resolve, reject) => {
      request = { resolve, reject }
    })
  const screen = renderHook(({ search }) => useKeptLoad(() => load(search), [search], name), {
    initialProps: { search: '' },
  })
  return {
    ...screen,
    answer: (data: string) => act(async () => request.resolve(data)),
    fail: (error: Error) => act(async () => request.reject(error)),
  }
}

it('opens with what it showed last, not with what was searched for', async () => {
  const first = open('guards')
  expect(first.result.current.status).toBe('loading')
  await first.answer('all')
  first.rerender({ search: 'mar' })
  await first.answer('Marcus')
  first.unmount()

  const second = open('guards')
  expect(second.result.current).toMatchObject({ status: 'loaded', data: 'all', isReloading: true })
  await second.answer('all and Elena')
  expect(second.result.current).toMatchObject({ status: 'loaded', data: 'all and Elena', isReloading: false })
})

it('tells that the news could not be read', async () => {
  const first = open('reports')
  await first.answer('old')
  first.unmount()
  const second = open('reports')
  const error = new Error('offline')
  await second.fail(error)
  expect(second.result.current).toMatchObject({ status: 'failed', error })
})
