import { useEffect, useRef, useState } from 'react'
import { useAction } from '../../controllers/useAction'
import { createPerUser } from '../../services/backend/perUser'
import { uploadFile } from '../../services/storageService'
import type { Certification } from '../../types/user'
import { readTime } from '../../utils/clock'
import { compressImageFile } from '../../utils/imageValidation'

interface Entry {
  title: string
  image: string | null
  /** As a date field gives it: "2026-03-05", or empty. */
  expiryDay: string
}

const EMPTY: Entry = { title: '', image: null, expiryDay: '' }

/** All else on this page saves itself: who leaves before "Add" finds the entry again. */
const getKept = createPerUser(() => ({ entry: EMPTY, show: (_entry: Entry) => {} }))

/** A certificate that is being entered. Its picture is stored as soon as it is chosen. */
export function useCertificationEntry(userId: string, onAdd: (added: Certification) => void) {
  const [kept] = useState(getKept)
  const [entry, setEntry] = useState(kept.entry)
  // A picture may arrive once the page is open again.
  useEffect(() => {
    kept.show = setEntry
  }, [kept])
  const { title, image, expiryDay } = entry
  const change = (changes: Partial<Entry>) => {
    kept.entry = { ...kept.entry, ...changes }
    kept.show(kept.entry)
  }
  const picker = useRef<HTMLInputElement>(null)

  const uploading = useAction(
    async (file: File) => {
      const path = `${userId}/certs/${Date.now()}_${file.name.replace(/[^A-Za-z0-9.]/g, '_')}`
      const stored = await uploadFile('guard_cards', path, await compressImageFile(file).catch(() => file))
      if (stored.error) throw new Error(stored.error.message)
      change({ image: stored.path })
    },
    { title: 'Upload Failed' },
  )

  return {
    ...entry,
    setTitle: (title: string) => change({ title }),
    setExpiryDay: (expiryDay: string) => change({ expiryDay }),
    picker,
    isUploading: uploading.isBusy,
    chooseImage: (file: File | undefined) => file && uploading.run(file),
    add() {
      if (!title || !image) return
      const dateAdded = readTime()
      // A day alone is read as its midnight in UTC, as all days of expiry are stored.
      const expiration = expiryDay ? Date.parse(expiryDay) : undefined
      onAdd({ id: `cert-${dateAdded}`, title, imageUrl: image, dateAdded, expiration })
      change(EMPTY)
    },
  }
}
