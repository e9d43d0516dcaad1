import { expect, it, vi } from 'vitest'
import { normalizeBackendUrl } from './backendUrl'

it.each([
  ['https://backend.test/rest/', 'https://backend.test'],
  ['no address', 'no address'],
])('reads %s on old phones too', (setting, address) => {
  vi.spyOn(URL, 'canParse').mockImplementation(() => {
    throw new TypeError('URL.canParse is not a function')
  })
  expect(normalizeBackendUrl(setting, '')).toBe(address)
})
