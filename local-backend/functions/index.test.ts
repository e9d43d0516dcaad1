import { mkdir, mkdtemp, rm, utimes, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { BackendContext, Caller } from '../context.ts'
import { createFunctionsHost } from './index.ts'

const CONFIG = '[functions.open]\nverify_jwt = false\n\n[functions.other]\nimport_map = "x"\n'
const FILES = {
  '_shared/greeting.ts': "export const greeting: string = 'hello'",
  'greet/index.ts': `import { greeting } from '../_shared/greeting.ts'
    Deno.serve(async (request) => Response.json({ text: greeting + (await request.text()), url: Deno.env.get('SUPABASE_URL') }))`,
  'open/index.ts': "Deno.serve(() => new Response('open'))",
  'other/index.ts': "Deno.serve(() => new Response('other'))",
  'throwing/index.ts': "Deno.serve(async () => { throw new Error('broken on purpose') })",
  'malformed/index.ts': 'Deno.serve(',
}

let folder: string
let call: (name: string, token?: string) => Promise<Response>

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'functions-'))
  await writeFile(join(folder, 'config.toml'), CONFIG)
  for (const [path, text] of Object.entries(FILES)) await write(path, text)
  const keys = { verify: (token: string) => (token === 'valid' ? { claims: {} } : { error: 'invalid' }) }
  const host = createFunctionsHost({ url: 'http://backend', settings: {}, keys } as unknown as BackendContext, folder)
  call = (name, token = 'valid') => {
    const headers = { authorization: `Bearer ${token}` }
    return host(new Request(`http://x/functions/v1/${name}`, { method: 'POST', body: '!', headers }), {} as Caller)
  }
})

afterAll(() => rm(folder, { recursive: true }))

test('runs a function with its settings and takes up changes of shared files', async () => {
  expect(await (await call('greet')).json()).toEqual({ text: 'hello!', url: 'http://backend' })

  await write('_shared/greeting.ts', "export const greeting: string = 'good evening'")
  await utimes(join(folder, 'functions/_shared/greeting.ts'), new Date(), new Date(Date.now() + 1000))
  expect(await (await call('greet')).json()).toMatchObject({ text: 'good evening!' })
})

test('keeps functions apart that are loaded at the same time', async () => {
  const answers = await Promise.all(['open', 'other'].map(async (name) => (await call(name)).text()))
  expect(answers).toEqual(['open', 'other'])
})

test('wants a valid token except where the configuration says otherwise', async () => {
  expect((await call('other', 'forged')).status).toBe(401)
  expect((await call('open', 'forged')).status).toBe(200)
})

test('answers 500 for functions that throw or do not load, 404 for unknown ones', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => undefined)
  expect((await call('throwing')).status).toBe(500)
  expect((await call('malformed')).status).toBe(500)
  expect(log).toHaveBeenCalledTimes(2)
  for (const name of ['missing', '_shared', '']) expect((await call(name)).status).toBe(404)
  expect((await call('greet')).status).toBe(200)
})

async function write(path: string, text: string): Promise<void> {
  const file = join(folder, 'functions', path)
  await mkdir(join(file, '..'), { recursive: true })
  await writeFile(file, text)
}
