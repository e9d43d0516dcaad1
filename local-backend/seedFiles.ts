import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { BackendContext, RequestHandler } from './context.ts'

/** Laid out as the storage: bucket, then the path that the timeline entries name. */
const FOLDER = fileURLToPath(new URL('../supabase/seed', import.meta.url))

/** Uploads the demo's pictures, as far as they are not there yet. */
export async function uploadSeedFiles({ url, database }: BackendContext, storage: RequestHandler): Promise<void> {
  const stored = await database.ownerTransaction((transaction) =>
    transaction.query<{ path: string }>("select bucket_id || '/' || name as path from storage.objects"),
  )
  const known = new Set(stored.rows.map(({ path }) => path))
  const entries = await readdir(FOLDER, { recursive: true })
  for (const path of entries.filter((entry) => entry.endsWith('.jpg') && !known.has(entry))) {
    const upload = new Request(`${url}/storage/v1/object/${path}`, {
      method: 'POST',
      headers: { 'content-type': 'image/jpeg', 'cache-control': 'max-age=3600' },
      body: new Uint8Array(await readFile(join(FOLDER, path))),
    })
    const answer = await storage(upload, { role: 'service_role', claims: null, headers: {} })
    if (!answer.ok) throw new Error(`${path}: ${await answer.text()}`)
  }
}
