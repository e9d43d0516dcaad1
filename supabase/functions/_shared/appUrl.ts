import { requireSetting } from './clients.ts'

/** The public web address of a page of the app, for links that leave the server. */
export function appUrl(path: string): string {
  return new URL(path, requireSetting('APP_URL')).href
}
