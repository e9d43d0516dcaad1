import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { BackendContext, RequestHandler } from '../context.ts'
import { createFunctionLoader } from './loader.ts'
import { mustVerifyToken } from './settings.ts'

const SUPABASE_FOLDER = fileURLToPath(new URL('../../supabase', import.meta.url))

/** Answers `/functions/v1/<name>` with the handler of `supabase/functions/<name>/index.ts`. */
export function createFunctionsHost(context: BackendContext, folder = SUPABASE_FOLDER): RequestHandler {
  const load = createFunctionLoader(context, join(folder, 'functions'))
  return async (request) => {
    const name = /^\/functions\/v1\/([a-z][\w-]*)/.exec(new URL(request.url).pathname)?.[1] ?? ''
    if (request.method !== 'OPTIONS' && (await mustVerifyToken(join(folder, 'config.toml'), name))) {
      const token = request.headers.get('authorization')?.replace(/^Bearer /i, '')
      if (!token || 'error' in context.keys.verify(token)) {
        return Response.json(
          { code: 401, message: token ? 'Invalid JWT' : 'Missing authorization header' },
          { status: 401 },
        )
      }
    }
    try {
      const handler = name ? await load(name) : null
      if (handler) return await handler(request)
    } catch (error) {
      console.error(`Function ${name} failed:`, error)
      return Response.json({ code: 500, message: 'Internal Server Error' }, { status: 500 })
    }
    return Response.json({ code: 'NOT_FOUND', message: 'Requested function was not found' }, { status: 404 })
  }
}
