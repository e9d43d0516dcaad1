import { createServiceClient, unwrap } from './clients.ts'

/** What the storage service removes in one request. */
const BATCH_SIZE = 1000

type Bucket = 'avatars' | 'guard_cards' | 'incidents' | 'chat_media'

/** Removes all files that these people have uploaded to the buckets. */
export async function deletePersonFiles(userIds: string[], buckets: Bucket[]): Promise<void> {
  const service = createServiceClient()
  for (const bucket of buckets) {
    const list = () => service.rpc('list_files', { p_user_ids: userIds, p_bucket: bucket }).limit(BATCH_SIZE)
    for (let files = unwrap(await list()); files.length > 0; files = unwrap(await list())) {
      const { error } = await service.storage.from(bucket).remove(files.map(({ path }: { path: string }) => path))
      if (error) throw error
    }
  }
}
