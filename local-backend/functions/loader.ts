import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { tsImport } from 'tsx/esm/api'
import { WebSocket } from 'ws'
import type { BackendContext } from '../context.ts'

type FunctionHandler = (request: Request) => Response | Promise<Response>

/** Finds the handler of a function: loaded at its first call and again when its own or a shared file has changed. */
export function createFunctionLoader(
  context: BackendContext,
  folder: string,
): (name: string) => Promise<FunctionHandler | null> {
  const loaded = new Map<string, { changedAt: number; handler: FunctionHandler }>()
  let served: FunctionHandler | null = null
  let lastLoad: Promise<unknown> = Promise.resolve()
  provideRuntime(context, (handler) => {
    served = handler
  })

  async function load(name: string): Promise<FunctionHandler | null> {
    const ownChange = await readLastChange(join(folder, name))
    if (ownChange === null) return null
    const changedAt = Math.max(ownChange, (await readLastChange(join(folder, '_shared'))) ?? 0)
    const known = loaded.get(name)
    if (known?.changedAt === changedAt) return known.handler

    served = null
    // Each import gets fresh copies of the shared files too.
    await tsImport(join(folder, name, 'index.ts'), import.meta.url)
    if (!served) throw new Error('The file never calls Deno.serve')
    loaded.set(name, { changedAt, handler: served })
    return served
  }

  // One at a time, or a handler would be taken for that of another function.
  return (name) => {
    const result = lastLoad.then(() => load(name))
    lastLoad = result.catch(() => undefined)
    return result
  }
}

/** Gives the functions what they use of their runtime on the platform. */
function provideRuntime(context: BackendContext, serve: (handler: FunctionHandler) => void): void {
  const get = (name: string): string | undefined => {
    switch (name) {
      case 'SUPABASE_URL':
        return context.url
      case 'SUPABASE_ANON_KEY':
        return context.keys.anonKey
      case 'SUPABASE_SERVICE_ROLE_KEY':
        return context.keys.serviceKey
      default:
        return context.settings[name]
    }
  }
  Object.assign(globalThis, { Deno: { serve, env: { get } }, EdgeRuntime: { waitUntil: () => {} } })
  // Work that a function leaves running may still fail; the server must outlive it.
  process.on('unhandledRejection', (error) => console.error('Unhandled rejection:', error))
  // The client library looks for a socket at creation; Node 20 has none of its own.
  globalThis.WebSocket ??= WebSocket as never
}

async function readLastChange(folder: string): Promise<number | null> {
  const files = await readdir(folder).catch(() => null)
  if (!files) return null
  const times = await Promise.all(files.map(async (file) => (await stat(join(folder, file))).mtimeMs))
  return Math.max(...times, 0)
}
