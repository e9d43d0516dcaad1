import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { createFileStore } from './files.ts'

const folder = await mkdtemp(join(tmpdir(), 'files-'))
afterAll(() => rm(folder, { recursive: true }))

test.each([
  ['memory', null],
  ['a folder', join(folder, 'new')],
])('contents kept in %s come back in parts until they are removed', async (_, place) => {
  const files = createFileStore(place)
  await files.write('v1', new TextEncoder().encode('0123456789'))
  await files.write('empty', new Uint8Array())
  expect(await new Response(await files.read('v1', { start: 3, end: 5 })).text()).toBe('345')
  expect(await new Response(await files.read('empty', { start: 0, end: -1 })).text()).toBe('')

  await files.remove(['v1', 'never stored'])
  expect(await files.read('v1', { start: 0, end: 9 })).toBeNull()
})
