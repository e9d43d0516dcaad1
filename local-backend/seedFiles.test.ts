/*
 * Starts the backend twice on the same folder and compares the pictures that the log entries name
 * with the large files in storage.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { startLocalBackend } from './server.ts'

/**
 * Shared by both starts, so that the second finds the files of the first.
 */
const dataFolder = await mkdtemp(join(tmpdir(), 'seed-'))
afterAll(() => rm(dataFolder, { recursive: true }))

test('the pictures of the demo timeline are all there, also at the second start', async () => {
  for (let start = 1; start <= 2; start++) {
    const { context, close } = await startLocalBackend({ port: 0, dataFolder, seed: true })
    const { rows } = await context.database.ownerTransaction((transaction) =>
      transaction.query(`
        select array_agg(distinct path order by path) as named,
          (select array_agg(name order by name) from storage.objects where (metadata ->> 'size')::int > 10000) as stored
        from log_entries e cross join lateral (
          select jsonb_array_elements_text(e.metadata -> 'photos') union all select e.metadata ->> 'storagePath'
        ) media (path) where path is not null`),
    )
    await close()
    // Two empty sides would both be null and pass as equal below; the fixed number rules that out.
    // Stored names are not made distinct, so a picture uploaded twice would show here.
    expect(rows[0]?.stored).toHaveLength(8)
    expect(rows[0]?.named).toEqual(rows[0]?.stored)
  }
})
