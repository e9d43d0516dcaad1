import type { BackendContext, RequestHandler } from '../context.ts'
import { readAddress, readJson, type StorageCall } from './call.ts'
import { answerFile } from './download.ts'
import { describeRowError, StorageError } from './errors.ts'
import { createFileStore } from './files.ts'
import { type ListOptions, listEntries } from './list.ts'
import { deleteObjects, readBucket, readFolder, readObject, readObjects } from './objects.ts'
import { checkSignature, signObject } from './signing.ts'
import { uploadObject } from './upload.ts'

/** Answers `/storage/v1/object/...`. Who may do what is decided by the row rules of `storage.objects`. */
export function createStorageService(context: BackendContext): RequestHandler {
  const files = createFileStore(context.filesFolder)
  return async (request, caller) => {
    try {
      return await answer({ context, files, request, caller, ...readAddress(request) })
    } catch (error) {
      const refusal = error instanceof StorageError ? error : describeRowError(error)
      if (refusal) return refusal.toResponse()
      throw error
    }
  }
}

async function answer(call: StorageCall): Promise<Response> {
  const { request, mode, name } = call
  const method = request.method === 'HEAD' ? 'GET' : request.method
  switch (`${method} ${mode}`.trim()) {
    case 'GET':
    case 'GET authenticated':
    case 'GET public':
    case 'GET sign':
      return download(call)
    case 'POST':
    case 'PUT':
      return uploadObject(call)
    case 'DELETE':
      return remove(call)
    case 'POST sign':
      return name ? signOne(call) : signMany(call)
    case 'POST list':
      return list(call)
    default:
      throw new StorageError(404, 'not_found', 'No such storage request')
  }
}

async function download(call: StorageCall): Promise<Response> {
  const { context, request, mode, bucketId, name } = call
  if (mode === 'sign') checkSignature(context.keys, bucketId, name, new URL(request.url).searchParams.get('token'))
  if (mode === 'public' && !(await readBucket(context.database, bucketId)).public) {
    throw new StorageError(404, 'Bucket not found', 'Bucket not found')
  }
  const reader = mode === 'sign' || mode === 'public' ? null : call.caller
  return answerFile(call, await readObject(context.database, reader, bucketId, name))
}

async function remove({ context, files, request, caller, bucketId, name }: StorageCall): Promise<Response> {
  const names = name ? [name] : (await readJson<{ prefixes: string[] }>(request)).prefixes
  const removed = await deleteObjects(context.database, caller, bucketId, names)
  await files.remove(removed.map((object) => object.version))
  return Response.json(removed)
}

async function signOne({ context, request, caller, bucketId, name }: StorageCall): Promise<Response> {
  const { expiresIn } = await readJson<{ expiresIn: number }>(request)
  await readObject(context.database, caller, bucketId, name)
  return Response.json({ signedURL: signObject(context.keys, bucketId, name, expiresIn) })
}

async function signMany({ context, request, caller, bucketId }: StorageCall): Promise<Response> {
  const { expiresIn, paths } = await readJson<{ expiresIn: number; paths: string[] }>(request)
  const objects = await readObjects(context.database, caller, bucketId, paths)
  const readable = new Set(objects.map((object) => object.name))
  return Response.json(
    paths.map((path) =>
      readable.has(path)
        ? { path, signedURL: signObject(context.keys, bucketId, path, expiresIn), error: null }
        : { path, signedURL: null, error: 'Either the object does not exist or you do not have access to it' },
    ),
  )
}

async function list({ context, request, caller, bucketId }: StorageCall): Promise<Response> {
  const options = await readJson<ListOptions>(request)
  const folder = options.prefix ? `${options.prefix.replace(/\/$/, '')}/` : ''
  return Response.json(listEntries(await readFolder(context.database, caller, bucketId, folder), folder, options))
}
