import { OfflineStore } from '../offline/offlineStore'

/** Tells this page's watch that there is something to upload. */
export const MEDIA_WAITING_EVENT = 'tq_media_waiting'

/** A photo as a data URL, or a video. */
export type MediaFile = string | Blob

/** Photos and videos of one timeline entry, by its id, that could not be uploaded yet. */
export interface WaitingMedia {
  id: string
  timestamp: number
  userId: string
  folder: string
  files: MediaFile[]
  /** For the evidence of an incident; all else lies with the chat's media. */
  bucket?: 'incidents'
}

export const waitingMediaStore = new OfflineStore<WaitingMedia>('tq_waiting_media')

/** In the order of sending: the officer may close the app before the last file of a long night is up. */
export async function readWaitingMedia(): Promise<WaitingMedia[]> {
  let media: WaitingMedia[] = []
  await waitingMediaStore.read((records) => {
    media = [...records.values()].flatMap(({ action }) => action ?? [])
    void waitingMediaStore.forgetDone(records.values())
  })
  const isEvidence = ({ bucket }: WaitingMedia) => Number(bucket === 'incidents')
  return media.sort((one, other) => isEvidence(other) - isEvidence(one) || one.timestamp - other.timestamp)
}
