import { useRef, useState } from 'react'
import { HIGH_ACCURACY_POSITION_OPTIONS } from '../../../config/constants'
import { useAction } from '../../../controllers/useAction'
import { useToast } from '../../../providers/ToastProvider'
import { getNfcAvailability, isNfcPlatform, writeCheckpointTag } from '../../../services/nfcService'
import { getCurrentFix } from '../../../services/positionService'
import { type Checkpoint, CheckpointType, type Site } from '../../../types/site'
import { getErrorMessage } from '../../../utils/errors'
import { putById } from '../../../utils/putById'
import { verifyOnSite } from '../../../utils/siteVerification'
import { findChanges, rebase } from '../form/siteMerge'
import { createCheckpoint, findGap, findTheirText, isSameName } from './checkpointDraft'
import { useCheckpointLabels } from './useCheckpointLabels'

interface CheckpointEditorInputs {
  checkpoints: Checkpoint[]
  onUpdateCheckpoints: (change: (checkpoints: Checkpoint[]) => Checkpoint[]) => void
  /** As it is stored; none for a new one. */
  site?: Site
  siteName: string
}

interface OpenCheckpoint {
  /** What "Save Changes" puts into the list. */
  copy: Checkpoint
  /** As the copy began. */
  original: Checkpoint
  isNew: boolean
  /** Metres, of a position taken just now. */
  accuracyM?: number
}

export type CheckpointEditorState = ReturnType<typeof useCheckpointEditor>

/** The site form holds it, so that a checkpoint still being edited outlives a change of tabs and is saved with the site. */
export function useCheckpointEditor({ checkpoints, onUpdateCheckpoints, site, siteName }: CheckpointEditorInputs) {
  const toast = useToast()
  const [open, setOpen] = useState<OpenCheckpoint | null>(null)
  /** The one that was chosen while the open one holds entries: the question stands whether to discard them. */
  const [next, setNext] = useState<OpenCheckpoint | null>(null)
  const nameField = useRef<HTMLInputElement>(null)
  const edited = open?.copy ?? null
  const hasEntries = open !== null && Object.keys(findChanges(open.copy, open.original)).length > 0
  const place = site && edited?.location ? verifyOnSite(edited.location, site) : null
  const findListed = (id: string) => checkpoints.find((checkpoint) => checkpoint.id === id)
  const change = (changes: Partial<Checkpoint>) =>
    setOpen((previous) => previous && { ...previous, copy: { ...previous.copy, ...changes } })
  /** For what took a while: by then another checkpoint may be edited. */
  const changeIfEdited = (id: string, changes: Partial<Checkpoint>, accuracyM?: number) =>
    setOpen((previous) =>
      previous && [previous.copy.id, previous.original.id].includes(id)
        ? { ...previous, copy: { ...previous.copy, ...changes }, accuracyM }
        : previous,
    )
  const labels = useCheckpointLabels({
    siteId: site?.id,
    siteName,
    findCheckpoint: (id) => [...checkpoints, ...(edited ? [edited] : [])].find((checkpoint) => checkpoint.id === id),
  })

  const capture = useAction(
    async ({ id }: Checkpoint) => {
      if (!navigator.geolocation) {
        return toast.error('Location Unavailable', 'This device cannot capture GPS coordinates.')
      }
      const { latitude, longitude, accuracy } = await getCurrentFix(HIGH_ACCURACY_POSITION_OPTIONS)
      changeIfEdited(id, { location: { lat: latitude, lng: longitude, timestamp: Date.now() } }, accuracy)
    },
    {
      title: 'Location Capture Failed',
      message: 'Could not capture location. Please try again outdoors or verify device permissions.',
    },
  )

  const program = useAction(
    async ({ id }: Checkpoint) => {
      if (!isNfcPlatform()) {
        return toast.error('NFC Unavailable', 'NFC programming requires the Tarvoxen Quarn mobile app.')
      }
      const availability = await getNfcAvailability()
      if (availability === 'disabled') {
        return toast.error('NFC Disabled', 'Enable NFC in your device settings and retry.')
      }
      if (availability !== 'ready') {
        return toast.error('NFC Unsupported', "This device doesn't support NFC tag programming.")
      }
      toast.info('Ready to Program', 'Hold your device near the NFC tag until programming completes.')
      const tag = await writeCheckpointTag(id).catch((error) => {
        // In its own words: those of a time-out would be taken for the server's.
        toast.error('NFC Failed', getErrorMessage(error, 'Could not program NFC tag. Try a different tag and retry.'))
      })
      if (!tag) return
      const nfcTagUid = tag.tagUid
      changeIfEdited(id, { id, nfcTagUid })
      // The tag is written, whatever becomes of the other changes.
      if (findListed(id)) {
        onUpdateCheckpoints((list) =>
          list.map((listed) => (listed.id === id ? { ...listed, nfcTagUid, type: CheckpointType.NFC } : listed)),
        )
      }
      toast.success('NFC Programmed', `Tag ${nfcTagUid.slice(0, 8)}… linked to this checkpoint.`)
    },
    { title: 'NFC Failed' },
  )

  function choose(chosen: OpenCheckpoint) {
    if (hasEntries) setNext(chosen)
    else setOpen(chosen)
  }

  function close() {
    setOpen(null)
    setNext(null)
  }

  return {
    edited,
    /** Stays while the checkpoint is open, whichever id it takes. */
    openId: open?.original.id,
    hasEntries,
    isNew: open?.isNew ?? false,
    accuracyM: open?.accuracyM,
    /** How far outside the site the checkpoint lies (m); null where it lies there. */
    offSiteM: place?.isOffSite ? place.distanceMeters : null,
    nameField,
    labels,
    capture,
    program,
    change,
    close,

    /** What is added under the name of a deleted one takes its place, so that the code on the wall still counts. */
    rename(name: string) {
      if (!open) return
      const { copy, original, isNew } = open
      const isFree = isNew && !copy.nfcTagUid
      const replaced = site?.checkpoints.find((stored) => !findListed(stored.id) && isSameName(stored.name, name))
      change({ name, id: isFree ? (replaced ?? original).id : copy.id })
    },

    select(checkpoint: Checkpoint) {
      if (checkpoint.id !== edited?.id) choose({ copy: checkpoint, original: checkpoint, isNew: false })
    },
    startNew() {
      const checkpoint = createCheckpoint()
      choose({ copy: checkpoint, original: checkpoint, isNew: true })
    },

    question: next && {
      onKeep: () => setNext(null),
      onDiscard() {
        setOpen(next)
        setNext(null)
      },
    },

    remove({ id }: Checkpoint) {
      onUpdateCheckpoints((list) => list.filter((checkpoint) => checkpoint.id !== id))
      if (edited?.id === id) close()
    },

    /** False when the copy cannot be kept as it is, and the person has read why. */
    commit(): boolean {
      if (!open || !hasEntries) {
        close()
        return true
      }
      const { copy, original, isNew } = open
      const listed = findListed(copy.id)
      if (!listed && !isNew) {
        toast.warning(
          'Checkpoint Deleted',
          `Somebody else has deleted "${original.name}". What you changed of it is not saved.`,
        )
        close()
        return false
      }
      const gap = findGap(copy)
      if (gap) {
        toast.error(gap.title, gap.message)
        nameField.current?.focus()
        return false
      }
      const kept = listed ? rebase(copy, original, listed) : copy
      const theirs = listed && findTheirText(copy, original, listed)
      if (theirs) {
        toast.warning(
          'Changed Meanwhile',
          `Somebody else has written "${theirs}". Save again to put yours in its place.`,
        )
        setOpen({ ...open, copy: kept, original: listed })
        return false
      }
      onUpdateCheckpoints((list) => putById(list, kept))
      close()
      return true
    },
  }
}
