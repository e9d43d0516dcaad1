/** Where an entry's photos or videos are shown: the phone may have no network until the next shift. */
export function PendingFiles() {
  return <p className="text-sm text-warning">Some files are still on the officer's phone.</p>
}
