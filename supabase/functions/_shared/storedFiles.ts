import { createServiceClient, unwrap } from './clients.ts'

/** What the storage service removes in one request. */
const BATCH_SIZE = 1000

type Bucket = 'avatars' | 'guard_cards' | 'incidents' | 'chat_media'

/** Removes all files of these owners: people own their cards and avatars, agencies the evidence. */
export async function deleteFiles(ownerIds: string[], buckets: Bucket[]): Promise<void> {
  const service = createServiceClient()
  for (const bucket of buckets) {
    const list = async (): Promise<string[]> =>
      unwrap(await service.rpc('list_files', { p_owner_ids: ownerIds, p_bucket: bucket }).limit(BATCH_SIZE))
    for (let paths = await list(); paths.length > 0; paths = await list()) {
      const { data, error } = await service.storage.from(bucket).remove(paths)
      if (error) throw error
      // Or the same files would be listed for ever.
      if (data.length === 0) throw new Error(`The storage removed none of ${paths.length} files in ${bucket}`)
    }
  }
}
