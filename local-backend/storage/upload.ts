import { createHash, randomUUID } from 'node:crypto'
import type { StorageCall } from './call.ts'
import { StorageError } from './errors.ts'
import { type Bucket, readBucket, saveObject } from './objects.ts'

interface Upload {
  bytes: Uint8Array<ArrayBuffer>
  type: string
  cacheControl: string
}

// What the platform accepts in names: letters and digits of ASCII and a few safe signs.
const VALID_NAME = /^[\w/!\-.*'() &$@=;:+,?]+$/

export async function uploadObject(call: StorageCall): Promise<Response> {
  const { context, files, request, caller, bucketId, name } = call
  const upload = await readUpload(request)
  if (!VALID_NAME.test(name)) throw new StorageError(400, 'InvalidKey', `Invalid key: ${name}`)
  checkLimits(await readBucket(context.database, bucketId), upload)

  const version = randomUUID()
  await files.write(version, upload.bytes)
  try {
    const { id, replacedVersion } = await saveObject(context.database, caller, {
      bucketId,
      name,
      version,
      metadata: describe(upload),
      isUpsert: request.method === 'PUT' || request.headers.get('x-upsert') === 'true',
    })
    if (replacedVersion) await files.remove([replacedVersion])
    return Response.json({ Id: id, Key: `${bucketId}/${name}` })
  } catch (error) {
    await files.remove([version])
    throw error
  }
}

/** Reads the whole body first: an upload that breaks off leaves nothing behind. */
async function readUpload(request: Request): Promise<Upload> {
  const type = request.headers.get('content-type') ?? 'application/octet-stream'
  try {
    if (!type.startsWith('multipart/form-data')) {
      const cacheControl = request.headers.get('cache-control') ?? 'no-cache'
      return { bytes: new Uint8Array(await request.arrayBuffer()), type, cacheControl }
    }
    const form = await request.formData()
    const file = [...form.values()].find((value) => value instanceof Blob)
    if (file) {
      const cacheControl = `max-age=${form.get('cacheControl') ?? 3600}`
      return { bytes: new Uint8Array(await file.arrayBuffer()), type: file.type, cacheControl }
    }
  } catch {
    // The connection broke, or the form is malformed.
  }
  throw new StorageError(400, 'InvalidRequest', 'The upload holds no complete file')
}

function checkLimits(bucket: Bucket, upload: Upload): void {
  if (bucket.file_size_limit !== null && upload.bytes.length > bucket.file_size_limit) {
    throw new StorageError(413, 'Payload too large', 'The object exceeded the maximum allowed size')
  }
  const type = upload.type.split(';')[0]?.trim().toLowerCase() ?? ''
  if (bucket.allowed_mime_types && !bucket.allowed_mime_types.includes(type)) {
    throw new StorageError(415, 'invalid_mime_type', `mime type ${type} is not supported`)
  }
}

function describe({ bytes, type, cacheControl }: Upload) {
  return {
    size: bytes.length,
    mimetype: type,
    cacheControl,
    eTag: `"${createHash('md5').update(bytes).digest('hex')}"`,
    lastModified: new Date().toISOString(),
  }
}
