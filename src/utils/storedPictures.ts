/** Whether a picture field names an object in its bucket; else it is a picture's address or the picture itself. */
export function isStoragePath(value: string | null | undefined): boolean {
  return Boolean(value) && !/^(data:|http|blob:)/.test(value ?? '')
}

/** Where a profile photo lies in its bucket; null for one that does not. */
export function extractAvatarStoragePath(avatar: string | null | undefined): string | null {
  if (!avatar || isStoragePath(avatar)) return avatar || null
  const [, path] = /\/public\/avatars\/([^?#]+)/.exec(avatar) ?? []
  return path ? decodeURIComponent(path) : null
}
