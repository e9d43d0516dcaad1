import { DAY_MS } from '../../config/constants'
import { OfflineStore } from '../offline/offlineStore'

/** How long what stands in a sheet is there again after the phone has ended the page: no watch is longer. */
export const KEPT_MS = DAY_MS

interface SheetFile {
  id: string
  timestamp: number
  /** Whose, and of which shift. */
  sheet: string
  file: unknown
}

/** Photos and videos of a sheet that is still open. */
const store = new OfflineStore<SheetFile>('tq_sheet_files')

export function keepSheetFile(sheet: string, file: { id: string }): void {
  store.put('queue', { id: file.id, timestamp: Date.now(), sheet, file })
}

export function forgetSheetFile({ id }: { id: string }): void {
  store.put('done', { id, timestamp: Date.now(), sheet: '', file: null })
}

/** Oldest first. */
export async function readSheetFiles<File extends { id: string }>(sheet: string): Promise<File[]> {
  let kept: SheetFile[] = []
  await store.read((records) => {
    const files = [...records.values()].flatMap(({ action }) => action ?? [])
    const isOld = ({ timestamp }: SheetFile) => timestamp < Date.now() - KEPT_MS
    for (const old of files.filter(isOld)) forgetSheetFile(old)
    kept = files.filter((file) => file.sheet === sheet && !isOld(file))
    void store.forgetDone(records.values())
  })
  return kept.sort((one, other) => one.timestamp - other.timestamp).map(({ file }) => file as File)
}
