import { afterEach, expect, it, vi } from 'vitest'
import { printPage } from './printPage'

afterEach(() => vi.unstubAllGlobals())

async function print(pointer: string) {
  vi.stubGlobal('matchMedia', (query: string) => ({ matches: query.includes(pointer) }))
  const page = Object.assign(new EventTarget(), {
    document: { open: vi.fn(), write: vi.fn(), close: vi.fn(), images: [] },
    focus: vi.fn(),
    close: vi.fn(),
    print: () => page.dispatchEvent(new Event('afterprint')),
  })
  await printPage(page as unknown as Window, '<p>North Gate</p>')
  return page.close
}

it('leaves the page open on tablets, which print it only later', async () => {
  expect(await print('coarse')).not.toHaveBeenCalled()
})

it('closes the page at a desk once it is printed', async () => {
  expect(await print('fine')).toHaveBeenCalledOnce()
})
