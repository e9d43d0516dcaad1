import { createHash, randomUUID } from 'node:crypto'
import { mkdir, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

const FOLDER = fileURLToPath(new URL('../.local/snapshots', import.meta.url))
const DAY_MS = 86_400_000

/** A ready-made database for these SQL files. Building one takes seconds, loading it half a second. */
export async function readSnapshot<Source extends { sql: string }>(
  sources: Source[],
  build: (sources: Source[]) => Promise<Blob>,
): Promise<Blob> {
  const hash = createHash('sha256')
  for (const { sql } of sources) hash.update(sql)
  const file = join(FOLDER, `${hash.digest('hex').slice(0, 16)}.tar`)
  const stored = await readFile(file).catch(() => null)
  if (stored) return new Blob([new Uint8Array(stored)])

  const snapshot = await build(sources)
  await mkdir(FOLDER, { recursive: true })
  await removeOldSnapshots()
  // Several processes may build at once: each writes its own file and puts it in place whole.
  const draft = `${file}.${randomUUID()}`
  await writeFile(draft, Buffer.from(await snapshot.arrayBuffer()))
  await rename(draft, file)
  return snapshot
}

/** Every change of the SQL files leaves one of 44 MB behind. */
async function removeOldSnapshots(): Promise<void> {
  for (const name of await readdir(FOLDER)) {
    const file = join(FOLDER, name)
    // Another process may have removed it just now.
    const age = await stat(file).then(
      ({ mtimeMs }) => Date.now() - mtimeMs,
      () => 0,
    )
    if (age > DAY_MS) await rm(file, { force: true })
  }
}
