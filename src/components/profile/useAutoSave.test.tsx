import { act, renderHook, screen } from '@testing-library/react'
import type { ReactNode } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ToastProvider } from '../../providers/ToastProvider'
import type { UpdateUser, User } from '../../types/user'
import { useAutoSave } from './useAutoSave'

const officer: User = { id: 'officer', name: 'Ruben', phone: '5', role: 'GUARD', settings: { theme: 'dark' } }

/** Saves that end when the test says so. */
const saves: { user: User; end: () => void; fail: () => void }[] = []
const onUpdateUser: UpdateUser = (user) =>
  new Promise((done, refuse) => {
    saves.push({ user, end: () => done(user), fail: () => refuse(new Error('refused')) })
  })

beforeEach(() => {
  saves.length = 0
  isShown = true
  vi.useFakeTimers()
})
afterEach(() => vi.useRealTimers())

let isShown: boolean
const wrapper = ({ children }: { children: ReactNode }) => <ToastProvider>{isShown && children}</ToastProvider>
const open = () => renderHook((user: User) => useAutoSave(user, onUpdateUser), { initialProps: officer, wrapper })
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
const end = (index: number, how: 'end' | 'fail' = 'end') => act(async () => saves[index]?.[how]())

test('typing is saved once, after a pause, and what is typed during the save stays and follows', async () => {
  const profile = open()
  for (const phone of ['51', '510', '5105']) {
    act(() => profile.result.current.type({ phone }))
    await pass(500)
  }
  expect(saves).toHaveLength(0)
  await pass(300)
  expect(saves.map(({ user }) => user.phone)).toEqual(['5105'])

  act(() => profile.result.current.type({ phone: '510555' }))
  await pass(800)
  await end(0)
  expect(profile.result.current.shown.phone).toBe('510555')
  expect(saves.map(({ user }) => user.phone)).toEqual(['5105', '510555'])
  await end(1)
  expect(profile.result.current.status).toBe('saved')
  await pass(3000)
  expect(profile.result.current.status).toBe('idle')

  // Nothing of the edits is left over the record: a later change from elsewhere shows.
  profile.rerender({ ...officer, phone: 'changed by the office' })
  expect(profile.result.current.shown.phone).toBe('changed by the office')
})

test('a failed save keeps the change, which goes out with the next one, the next connection or on leaving, or is told', async () => {
  const profile = open()
  act(() => profile.result.current.type({ phone: '(510) 555-0100' }))
  await pass(800)
  await end(0, 'fail')
  expect(profile.result.current).toMatchObject({ status: 'failed', shown: { phone: '(510) 555-0100' } })
  act(() => profile.result.current.type({ certifications: [] }))
  await pass(800)
  await end(1, 'fail')
  act(() => void window.dispatchEvent(new Event('online')))
  await pass(0)
  await end(2, 'fail')
  isShown = false
  profile.rerender(officer)
  await pass(0)
  expect(saves[3]?.user).toMatchObject({ certifications: [], phone: '(510) 555-0100' })
  await end(3, 'fail')
  expect(screen.getByText('Profile Not Saved')).toBeTruthy()
})
