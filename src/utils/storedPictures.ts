/** Whether a media reference can be shown as it is: an address or the whole picture. Any other one is a path in a bucket. */
export function isMediaUrl(reference: string): boolean {
  return /^(data:|http|blob:)/.test(reference)
}

export function isStoragePath(reference: string | null | undefined): reference is string {
  return Boolean(reference && !isMediaUrl(reference))
}

/** Where a profile photo lies in its bucket; null for one that does not. */
export function extractAvatarStoragePath(avatar: string | null | undefined): string | null {
  if (!avatar || isStoragePath(avatar)) return avatar || null
  const [, path] = /\/public\/avatars\/([^?#]+)/.exec(avatar) ?? []
  return path ? decodeURIComponent(path) : null
}
