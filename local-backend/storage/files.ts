import { createReadStream } from 'node:fs'
import { mkdir, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable } from 'node:stream'

export interface ByteRange {
  start: number
  /** The last byte, included. */
  end: number
}

/** Keeps contents under the version id of their row, so that a replaced file never mixes with its successor. */
export interface FileStore {
  write(version: string, bytes: Uint8Array<ArrayBuffer>): Promise<void>
  /** Null when the row has no stored content, as rows of the seed. */
  read(version: string, range: ByteRange): Promise<BodyInit | null>
  remove(versions: string[]): Promise<void>
}

export function createFileStore(folder: string | null): FileStore {
  return folder === null ? createMemoryStore() : createFolderStore(folder)
}

function createMemoryStore(): FileStore {
  const files = new Map<string, Uint8Array<ArrayBuffer>>()
  return {
    async write(version, bytes) {
      files.set(version, bytes)
    },
    async read(version, { start, end }) {
      return files.get(version)?.subarray(start, end + 1) ?? null
    },
    async remove(versions) {
      for (const version of versions) files.delete(version)
    },
  }
}

function createFolderStore(folder: string): FileStore {
  return {
    async write(version, bytes) {
      await mkdir(folder, { recursive: true })
      await writeFile(join(folder, version), bytes)
    },
    async read(version, { start, end }) {
      const path = join(folder, version)
      const size = await stat(path).then(
        (file) => file.size,
        () => null,
      )
      if (size === null) return null
      if (size === 0) return ''
      return Readable.toWeb(createReadStream(path, { start, end })) as ReadableStream<Uint8Array>
    },
    async remove(versions) {
      await Promise.all(versions.map((version) => rm(join(folder, version), { force: true })))
    },
  }
}
