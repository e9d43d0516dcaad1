import { rm } from 'node:fs/promises'
import { createServer, type IncomingMessage, type RequestListener, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { ReadableStream } from 'node:stream/web'
import { gzipSync } from 'node:zlib'
import { createAuthService } from './auth/index.ts'
import type { BackendContext, Caller, RequestHandler } from './context.ts'
import { openDatabase } from './database.ts'
import { createFunctionsHost } from './functions/index.ts'
import { localKeys } from './keys.ts'
import { attachRealtime } from './realtime/index.ts'
import { createRestService } from './rest/index.ts'
import { uploadSeedFiles } from './seedFiles.ts'
import { createStorageService } from './storage/index.ts'

interface LocalBackendOptions {
  /** 0 takes any free port. */
  port?: number
  /** Where database and files persist; without it, or with `memory`, they end with the server. */
  dataFolder?: string
  memory?: boolean
  /** Begins with an empty data folder. */
  reset?: boolean
  /** Puts the demo agencies into a new database. */
  seed?: boolean
  /** What the edge functions read with `Deno.env.get`. */
  settings?: Record<string, string | undefined>
  /** Packs its answers as the hosted platform does, for measurements; in all else it would only cost time. */
  compresses?: boolean
}

export interface LocalBackend {
  url: string
  anonKey: string
  serviceKey: string
  context: BackendContext
  close(): Promise<void>
}

const EXPOSED_HEADERS = 'Content-Range, Date, Retry-After, Content-Length, Content-Disposition, Location'

export async function startLocalBackend(options: LocalBackendOptions = {}): Promise<LocalBackend> {
  const folder = options.memory ? null : (options.dataFolder ?? null)
  // The port is taken first, for two servers on one database would spoil it. Whoever comes early waits.
  let beginAnswering: (listener: RequestListener) => void = () => {}
  const listening = new Promise<RequestListener>((begin) => {
    beginAnswering = begin
  })
  const server = createServer(
    {
      // Lists of ids make addresses of up to 32 KB.
      maxHeaderSize: 65_536,
      // After the usual 5 seconds a busy machine often closes a connection just when the next request comes in.
      keepAliveTimeout: 60_000,
    },
    (...exchange) => void listening.then((listener) => listener(...exchange)),
  )
  await new Promise<void>((done, fail) => {
    server.once('error', fail)
    server.listen(options.port ?? 54321, '127.0.0.1', done)
  })
  if (folder && options.reset) await rm(folder, { recursive: true, force: true })
  const context: BackendContext = {
    database: await openDatabase({ folder: folder && join(folder, 'database'), seed: options.seed ?? false }),
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    keys: localKeys,
    // Cards can be read without a model here, though never on the hosted platform.
    settings: { APP_URL: 'http://localhost:5173', AI_OFFLINE: '1', ...options.settings },
    filesFolder: folder && join(folder, 'files'),
  }
  const realtime = attachRealtime(server, context)
  const storage = createStorageService(context)
  if (options.seed) await uploadSeedFiles(context, storage)
  const services: Record<string, RequestHandler> = {
    rest: createRestService(context),
    auth: createAuthService(context),
    storage,
    functions: createFunctionsHost(context),
    realtime: realtime.handle,
  }
  beginAnswering((request, response) => {
    answer(request, response, services, context, options.compresses).catch((error) => {
      // The usual cause is a client that has gone away in the middle of an answer.
      if (!response.destroyed) console.error(`${request.method} ${request.url} failed:`, error)
      response.destroy()
    })
  })

  return {
    url: context.url,
    anonKey: localKeys.anonKey,
    serviceKey: localKeys.serviceKey,
    context,
    async close() {
      realtime.close()
      server.closeAllConnections()
      await new Promise((done) => server.close(done))
      await context.database.close()
    },
  }
}

async function answer(
  incoming: IncomingMessage,
  outgoing: ServerResponse,
  services: Record<string, RequestHandler>,
  context: BackendContext,
  compresses = false,
): Promise<void> {
  outgoing.setHeader('Access-Control-Allow-Origin', '*')
  outgoing.setHeader('Access-Control-Expose-Headers', EXPOSED_HEADERS)
  // By the clock that the tests may move; devices correct theirs by it.
  outgoing.setHeader('Date', new Date().toUTCString())
  if (incoming.method === 'OPTIONS') {
    outgoing.writeHead(204, {
      'Access-Control-Allow-Methods': 'GET, HEAD, POST, PUT, PATCH, DELETE, OPTIONS',
      'Access-Control-Allow-Headers': incoming.headers['access-control-request-headers'] ?? '*',
      'Access-Control-Max-Age': '3600',
    })
    outgoing.end()
    return
  }
  await send(await dispatch(await readRequest(incoming, context.url), services, context), outgoing, compresses)
}

async function dispatch(
  request: Request,
  services: Record<string, RequestHandler>,
  context: BackendContext,
): Promise<Response> {
  const name = new URL(request.url).pathname.match(/^\/([a-z]+)\/v1(\/|$)/)?.[1] ?? ''
  const service = services[name]
  if (!service) return Response.json({ message: 'no Route matched with those values' }, { status: 404 })

  const caller = identifyCaller(request.headers, context)
  if ('role' in caller) {
    try {
      return await service(request, caller)
    } catch (error) {
      console.error(`${request.method} ${request.url} failed:`, error)
      return Response.json({ code: 'XX000', message: 'Internal Server Error' }, { status: 500 })
    }
  }
  // A function looks at its token itself; a signed file address carries its own.
  if (name === 'functions') return service(request, anonymous(request.headers))
  const message = caller.error === 'expired' ? 'JWT expired' : 'Invalid JWT'
  if (name === 'auth') return Response.json({ code: 403, error_code: 'bad_jwt', msg: message }, { status: 403 })
  return Response.json({ code: 'PGRST301', message, details: null, hint: null }, { status: 401 })
}

function identifyCaller(headers: Headers, { keys }: BackendContext): Caller | { error: 'invalid' | 'expired' } {
  const token = headers.get('authorization')?.replace(/^Bearer /i, '') || headers.get('apikey')
  if (!token) return anonymous(headers)
  const verdict = keys.verify(token)
  if ('error' in verdict) return verdict
  const role = verdict.claims.role
  const isKnownRole = role === 'authenticated' || role === 'service_role'
  return { role: isKnownRole ? role : 'anon', claims: verdict.claims, headers: Object.fromEntries(headers) }
}

function anonymous(headers: Headers): Caller {
  return { role: 'anon', claims: null, headers: Object.fromEntries(headers) }
}

async function readRequest(incoming: IncomingMessage, origin: string): Promise<Request> {
  const hasBody = incoming.method !== 'GET' && incoming.method !== 'HEAD'
  const chunks: Buffer[] = []
  if (hasBody) for await (const chunk of incoming) chunks.push(chunk as Buffer)
  return new Request(`${origin}${incoming.url}`, {
    method: incoming.method,
    // As the hosted platform's gateway does, whatever the caller sent.
    headers: {
      ...(incoming.headers as Record<string, string>),
      'cf-connecting-ip': `${incoming.socket.remoteAddress}`,
    },
    body: hasBody && chunks.length > 0 ? Buffer.concat(chunks) : undefined,
  })
}

async function send(response: Response, outgoing: ServerResponse, compresses: boolean): Promise<void> {
  for (const [name, value] of response.headers) outgoing.setHeader(name, value)
  outgoing.statusCode = response.status
  if (!response.body) outgoing.end()
  // Most answers are short; in one piece they cost half of a stream.
  else if (response.headers.get('content-type')?.startsWith('application/json')) {
    const body = Buffer.from(await response.arrayBuffer())
    if (compresses) outgoing.setHeader('Content-Encoding', 'gzip')
    outgoing.end(compresses ? gzipSync(body) : body)
  } else await pipeline(Readable.fromWeb(response.body as ReadableStream), outgoing)
}
