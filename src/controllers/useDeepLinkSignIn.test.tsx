import { cleanup, renderHook } from '@testing-library/react'
import { afterAll, afterEach, expect, it, vi } from 'vitest'
import { NATIVE_CALLBACK_URL } from '../config/signInAddresses'
import { AuthContext } from '../providers/AuthProvider'
import { exchangeSignInCode } from '../services/authService'
import { Phone } from '../testing/phone'
import type { AuthContextValue } from '../types/auth'
import { wait } from '../utils/wait'

vi.mock('../services/authService', { spy: true })

const phone = new Phone()
const { useDeepLinkSignIn } = await import('./useDeepLinkSignIn')
afterEach(cleanup)
afterAll(() => phone.leave())

it.each([
  ['error=access_denied&error_code=otp_expired', true, 1],
  ['code=used', false, 1],
  ['code=new', true, 0],
])('tells whoever comes back by a link that opens nothing (%s)', async (query, isOpened, times) => {
  vi.mocked(exchangeSignInCode).mockResolvedValue(isOpened)
  const setError = vi.fn()
  const auth = { currentUser: null, setError } as unknown as AuthContextValue
  renderHook(useDeepLinkSignIn, { wrapper: ({ children }) => <AuthContext value={auth}>{children}</AuthContext> })
  await vi.waitFor(() => expect(phone.listHeardEvents()).toContain('appUrlOpen'))
  phone.emit('appUrlOpen', { url: `${NATIVE_CALLBACK_URL}?${query}` })
  await wait(20)
  expect(setError).toHaveBeenCalledTimes(times)
})
