import { useState } from 'react'
import { HIGH_ACCURACY_POSITION_OPTIONS } from '../../../config/constants'
import { useAction } from '../../../controllers/useAction'
import { useToast } from '../../../providers/ToastProvider'
import { getNfcAvailability, isNfcPlatform, writeCheckpointTag } from '../../../services/nfcService'
import { getCurrentFix } from '../../../services/positionService'
import { type Checkpoint, CheckpointType } from '../../../types/site'
import { getErrorMessage } from '../../../utils/errors'
import { putById } from '../../../utils/putById'
import { createCheckpoint, findLocationGap } from './checkpointDraft'
import { useCheckpointLabels } from './useCheckpointLabels'

interface CheckpointEditorInputs {
  checkpoints: Checkpoint[]
  onUpdateCheckpoints: (change: (checkpoints: Checkpoint[]) => Checkpoint[]) => void
  /** None for a site that is not saved yet: codes name their site. */
  siteId?: string
  siteName: string
}

export type CheckpointEditorState = ReturnType<typeof useCheckpointEditor>

/** The site form holds it, so that a checkpoint still being edited outlives a change of tabs and is saved with the site. */
export function useCheckpointEditor({ checkpoints, onUpdateCheckpoints, siteId, siteName }: CheckpointEditorInputs) {
  const toast = useToast()
  /** A copy, which "Save Changes" puts into the list. */
  const [edited, setEdited] = useState<Checkpoint | null>(null)
  const isListed = (id: string) => checkpoints.some((checkpoint) => checkpoint.id === id)
  const change = (changes: Partial<Checkpoint>) => setEdited((previous) => previous && { ...previous, ...changes })
  /** For what took a while: by then another checkpoint may be edited. */
  const changeIfEdited = (id: string, changes: Partial<Checkpoint>) =>
    setEdited((previous) => (previous?.id === id ? { ...previous, ...changes } : previous))
  const labels = useCheckpointLabels({
    siteId,
    siteName,
    findCheckpoint: (id) => [...checkpoints, ...(edited ? [edited] : [])].find((checkpoint) => checkpoint.id === id),
  })

  const capture = useAction(
    async ({ id }: Checkpoint) => {
      if (!navigator.geolocation) {
        return toast.error('Location Unavailable', 'This device cannot capture GPS coordinates.')
      }
      const fix = await getCurrentFix(HIGH_ACCURACY_POSITION_OPTIONS)
      changeIfEdited(id, { location: { lat: fix.latitude, lng: fix.longitude, timestamp: Date.now() } })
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
      changeIfEdited(id, { nfcTagUid })
      // The tag is written, whatever becomes of the other changes.
      if (isListed(id)) {
        onUpdateCheckpoints((list) =>
          list.map((listed) => (listed.id === id ? { ...listed, nfcTagUid, type: CheckpointType.NFC } : listed)),
        )
      }
      toast.success('NFC Programmed', `Tag ${nfcTagUid.slice(0, 8)}… linked to this checkpoint.`)
    },
    { title: 'NFC Failed' },
  )

  return {
    edited,
    isNew: edited !== null && !isListed(edited.id),
    labels,
    capture,
    program,
    change,
    select: (checkpoint: Checkpoint) => setEdited({ ...checkpoint }),
    startNew: () => setEdited(createCheckpoint()),
    close: () => setEdited(null),

    remove({ id }: Checkpoint) {
      onUpdateCheckpoints((list) => list.filter((checkpoint) => checkpoint.id !== id))
      if (edited?.id === id) setEdited(null)
    },

    /** False when the copy cannot be kept as it is. One without a name was only begun. */
    commit(): boolean {
      if (!edited?.name) return true
      const gap = findLocationGap(edited)
      if (gap) {
        toast.error('Location Required', gap)
        return false
      }
      onUpdateCheckpoints((list) => putById(list, edited))
      setEdited(null)
      return true
    },
  }
}
