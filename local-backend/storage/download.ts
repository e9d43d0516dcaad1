import type { StorageCall } from './call.ts'
import { StorageError } from './errors.ts'
import type { ByteRange } from './files.ts'
import type { StoredObject } from './objects.ts'

/** The file, or the part of it that a video player asks for. */
export async function answerFile({ files, request }: StorageCall, object: StoredObject): Promise<Response> {
  if (!object.metadata) throw new StorageError(404, 'not_found', 'Object not found')
  const { size, mimetype, cacheControl, eTag, lastModified } = object.metadata
  const headers = new Headers({
    'content-type': mimetype,
    'cache-control': cacheControl,
    etag: eTag,
    'last-modified': new Date(lastModified).toUTCString(),
    'accept-ranges': 'bytes',
  })
  const download = new URL(request.url).searchParams.get('download')
  if (download !== null) {
    const name = download || object.name.slice(object.name.lastIndexOf('/') + 1)
    headers.set('content-disposition', `attachment; filename*=UTF-8''${encodeURIComponent(name)}`)
  }

  const part = readRange(request.headers.get('range'), size)
  if (part === 'unsatisfiable') {
    return new Response(null, { status: 416, headers: { 'content-range': `bytes */${size}` } })
  }
  const { start, end } = part ?? { start: 0, end: size - 1 }
  headers.set('content-length', String(end - start + 1))
  if (part) headers.set('content-range', `bytes ${start}-${end}/${size}`)

  const body = request.method === 'HEAD' ? null : await files.read(object.version, { start, end })
  if (body === null && request.method !== 'HEAD') throw new StorageError(404, 'not_found', 'Object not found')
  return new Response(body, { status: part ? 206 : 200, headers })
}

/** Understands one range ("bytes=0-99", "bytes=100-", "bytes=-50"); several at once get the whole file. */
function readRange(header: string | null, size: number): ByteRange | 'unsatisfiable' | null {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? []
  if (first === undefined || last === undefined || first + last === '') return null
  const start = first ? Number(first) : Math.max(0, size - Number(last))
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1
  return start <= end ? { start, end } : 'unsatisfiable'
}
