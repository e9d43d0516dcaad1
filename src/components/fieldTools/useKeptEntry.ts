import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { STORAGE_KEYS } from '../../config/storageKeys'
import { useAuth } from '../../providers/AuthProvider'
import { forgetSheetFile, KEPT_MS, keepSheetFile, readSheetFiles } from '../../services/media/sheetFiles'
import { readStoredJson } from '../../utils/readStoredJson'

const HOLDING_MS = 1000

/**
 * State for what is typed into a sheet. Phones end a page that lies behind a call or the camera: when the sheet is
 * opened again after that, the words are back. Closing it forgets them, and so does the next shift: its client may be
 * another one.
 */
export function useKeptEntry<Entry>(sheet: string, empty: Entry, given?: Entry) {
  const key = findKey(sheet, useAuth().currentUser?.id)
  const [entry, setEntry] = useState<Entry>(() => given ?? readKept(key, empty))

  useEffect(() => {
    try {
      localStorage.setItem(key, JSON.stringify({ savedAt: Date.now(), shiftId: readShiftId(), entry }))
    } catch {
      // A full device: the words are still on screen.
    }
  }, [key, entry])
  useEffect(() => () => localStorage.removeItem(key), [key])
  /** For words that are being sent: the device keeps them as an entry by then, and they must not go out twice. */
  const forgetSoon = () => void setTimeout(() => localStorage.removeItem(key), HOLDING_MS)

  return [entry, setEntry, forgetSoon] as const
}

/** The same for photos and videos, which are too large for the place of the words. */
export function useKeptFiles<File extends { id: string }>(
  sheet: string,
  files: File[],
  restore: (kept: File[]) => void,
): () => void {
  const userId = useAuth().currentUser?.id
  const [key] = useState(() => findFilesKey(sheet, userId))
  const [isRead, setIsRead] = useState(false)
  const kept = useRef<File[]>([])
  const sentIds = useRef(new Set<string>())

  const bringBack = useEffectEvent((found: File[]) => {
    kept.current = found
    restore(found)
    setIsRead(true)
  })
  const keep = useEffectEvent((next: File[]) => {
    for (const file of next) {
      if (!kept.current.includes(file) && !sentIds.current.has(file.id)) keepSheetFile(key, file)
    }
    for (const file of kept.current) if (!next.some(({ id }) => id === file.id)) forgetSheetFile(file)
    kept.current = next
  })
  useEffect(() => {
    let isOpen = true
    void readSheetFiles<File>(key).then((found) => isOpen && bringBack(found))
    return () => {
      isOpen = false
      keep([])
    }
  }, [key])
  useEffect(() => {
    if (isRead) keep(files)
  }, [isRead, files])

  /** As with words that are being sent. */
  return function forgetSoon() {
    const sent = kept.current
    for (const { id } of sent) sentIds.current.add(id)
    setTimeout(() => {
      for (const file of sent) forgetSheetFile(file)
    }, HOLDING_MS)
  }
}

/** Whether words or photos of a sheet are there that the phone has ended. */
export async function isHalfWritten(sheet: string, userId?: string): Promise<boolean> {
  const entry = findKept(findKey(sheet, userId))
  const texts = typeof entry === 'string' ? [entry] : [entry?.description, entry?.actionTaken]
  return texts.some((text) => text?.trim()) || (await readSheetFiles(findFilesKey(sheet, userId))).length > 0
}

function readKept<Entry>(key: string, empty: Entry): Entry {
  const entry = findKept(key)
  if (typeof entry !== typeof empty) return empty
  // The app may be a newer one than before, whose sheet has more fields.
  return typeof entry === 'object' ? { ...empty, ...entry } : (entry as Entry)
}

function findKept(key: string): string | Record<string, string | undefined> | undefined {
  interface Kept {
    savedAt: number
    shiftId: string | null
    entry: string | Record<string, string | undefined>
  }
  const { savedAt, shiftId = null, entry } = readStoredJson<Partial<Kept>>(key, {})
  return shiftId === readShiftId() && Date.now() - Number(savedAt) < KEPT_MS ? entry : undefined
}

const findKey = (sheet: string, userId?: string) => `tq_typed_${sheet}:${userId}`
const findFilesKey = (sheet: string, userId?: string) => `${sheet}:${userId}:${readShiftId()}`
const readShiftId = () => localStorage.getItem(STORAGE_KEYS.SHIFT_ID)
