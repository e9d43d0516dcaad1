import { useEffect, useState } from 'react'
import { useLoad } from '../../../controllers/useLoad'
import { generateVideoThumbnail, getSignedUrl } from '../../../services/storageService'

export interface EvidenceItem {
  /** Null when the file cannot be had. */
  url: string | null
  type: 'photo' | 'video'
}

const NONE: EvidenceItem[] = []

/** Turns the stored paths into addresses, photos first, and makes a small picture of each video. */
export function useIncidentEvidence(photos: string[] = [], videos: string[] = []) {
  const paths = JSON.stringify([photos, videos])
  const evidence = useLoad(async (): Promise<EvidenceItem[]> => {
    const [photoPaths, videoPaths]: [string[], string[]] = JSON.parse(paths)
    const resolve = (path: string) => getSignedUrl('incidents', path)
    return Promise.all([
      ...photoPaths.map(async (path) => ({ url: await resolve(path), type: 'photo' as const })),
      ...videoPaths.map(async (path) => ({ url: await resolve(path), type: 'video' as const })),
    ])
  }, [paths])
  const items = evidence.data ?? NONE

  const videoUrls = JSON.stringify(items.flatMap(({ url, type }) => (url && type === 'video' ? url : [])))
  const [previews, setPreviews] = useState(new Map<string, string>())
  useEffect(() => {
    let isGone = false
    for (const url of JSON.parse(videoUrls) as string[]) {
      void generateVideoThumbnail(url).then((preview) => {
        if (preview && !isGone) setPreviews((made) => new Map(made).set(url, preview))
      })
    }
    return () => {
      isGone = true
    }
  }, [videoUrls])

  return { items, previews, isLoading: evidence.status === 'loading', renew: evidence.reload }
}
