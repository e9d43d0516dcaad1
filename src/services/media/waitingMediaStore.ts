import { type ActionPlace, OfflineStore } from '../offline/offlineStore'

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
  /** Where those lie that are up, but perhaps not known to the entry yet. */
  sent?: { photoPaths: string[]; videoPaths: string[] }
  /** For the evidence of an incident; all else lies with the chat's media. */
  bucket?: 'incidents'
}

const CHANGE_EVENT = 'tq_waiting_media_change'

/** Whose files wait, by entry: screens count them, and to read the files would bring up many megabytes. */
const owners = new Map<string, string>()

class WaitingMediaStore extends OfflineStore<WaitingMedia> {
  override put(place: ActionPlace, media: WaitingMedia): void {
    super.put(place, media)
    if (place === 'queue') owners.set(media.id, media.userId)
    else owners.delete(media.id)
    window.dispatchEvent(new Event(CHANGE_EVENT))
  }
}

export const waitingMediaStore = new WaitingMediaStore('tq_waiting_media')

/** The ids of the person's entries whose files are not all up, as far as this page knows. */
export const listIncompleteEntries = (userId: string): string[] =>
  [...owners].flatMap(([id, owner]) => (owner === userId ? id : []))

export function onWaitingMediaChange(listener: () => void): () => void {
  window.addEventListener(CHANGE_EVENT, listener)
  return () => window.removeEventListener(CHANGE_EVENT, listener)
}

/**
 * In the order of sending: the officer may close the app before the last file of a long night is up. Videos come last, for one
 * that breaks off begins anew, and nothing behind it would ever leave the phone.
 */
export async function readWaitingMedia(): Promise<WaitingMedia[]> {
  let media: WaitingMedia[] = []
  await waitingMediaStore.read((records) => {
    media = [...records.values()].flatMap(({ action }) => action ?? [])
    owners.clear()
    for (const { id, userId } of media) owners.set(id, userId)
    window.dispatchEvent(new Event(CHANGE_EVENT))
    void waitingMediaStore.forgetDone(records.values())
  })
  const rank = ({ bucket, files }: WaitingMedia) =>
    Number(files.some((file) => typeof file !== 'string')) * 2 + Number(bucket !== 'incidents')
  return media.sort((one, other) => rank(one) - rank(other) || one.timestamp - other.timestamp)
}
