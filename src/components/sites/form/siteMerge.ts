import type { Checkpoint, Site } from '../../../types/site'
import { isSameJson } from '../../../utils/pickChanges'
import type { SiteDraft } from './siteDraft'

// Others change a site while its form is open: the form keeps what was changed in it, and takes over all else.

/** What was changed in a record that began as `before`. An empty entry is the same as none. */
export function findChanges<Row extends object>(row: Row, before: Row): Partial<Row> {
  const keys = Object.keys({ ...before, ...row }) as (keyof Row)[]
  const changed = keys.filter((key) => !isSameJson(row[key] || null, before[key] || null))
  return Object.fromEntries(changed.map((key) => [key, row[key]])) as Partial<Row>
}

/** The newest record with what was changed since `before` in the given one. */
export function rebase<Row extends object>(row: Row, before: Row, newest: Row): Row {
  return { ...newest, ...findChanges(row, before) }
}

export function rebaseSite<Edited extends SiteDraft>(site: Edited, before: Site, newest: Site): Edited {
  const changes = findChanges(readFields(site), readFields(before))
  // An address belongs to its position.
  const place = ('address' in changes || 'location' in changes) && { address: site.address, location: site.location }
  return { ...newest, ...changes, ...place, checkpoints: rebaseCheckpoints(site, before, newest) } as Edited
}

function rebaseCheckpoints(site: SiteDraft, before: Site, newest: Site): Checkpoint[] {
  const [own, old, now] = [site, before, newest].map(indexCheckpoints) as [Index, Index, Index]
  const kept = site.checkpoints.flatMap((checkpoint) => {
    const known = old.get(checkpoint.id)
    const stored = now.get(checkpoint.id)
    if (!known) return [checkpoint]
    return stored ? [rebase(checkpoint, known, stored)] : []
  })
  return [...kept, ...newest.checkpoints.filter(({ id }) => !own.has(id) && !old.has(id))]
}

/** Those that were changed here and deleted by somebody else. */
export function findLostCheckpoints(site: SiteDraft, before: Site, newest: Site): Checkpoint[] {
  const old = indexCheckpoints(before)
  const now = indexCheckpoints(newest)
  return site.checkpoints.filter((checkpoint) => {
    const known = old.get(checkpoint.id)
    return known && !now.has(checkpoint.id) && hasChanges(checkpoint, known)
  })
}

export function isSameSite(one: SiteDraft, other: SiteDraft): boolean {
  const checkpoints = indexCheckpoints(other)
  return (
    !hasChanges(readFields(one), readFields(other)) &&
    one.checkpoints.length === checkpoints.size &&
    one.checkpoints.every((checkpoint) => {
      const same = checkpoints.get(checkpoint.id)
      return same && !hasChanges(checkpoint, same)
    })
  )
}

const hasChanges = <Row extends object>(row: Row, before: Row) => Object.keys(findChanges(row, before)).length > 0
const readFields = ({ checkpoints, updatedAt, ...fields }: SiteDraft) => fields

type Index = Map<string, Checkpoint>
const indexCheckpoints = ({ checkpoints }: SiteDraft): Index =>
  new Map(checkpoints.map((checkpoint) => [checkpoint.id, checkpoint]))

/** Texts for which two people may each find words of their own. */
const SHARED_TEXTS = {
  name: 'Site Name',
  clientName: 'Client',
  address: 'Address',
  contactName: 'Contact Name',
  contactPhone: 'Contact Phone',
  instructions: 'Standing Orders',
} as const

export type SharedText = keyof typeof SHARED_TEXTS

export interface TextConflict {
  text: SharedText
  label: string
  /** What somebody else has stored. */
  theirs: string
}

/** The texts that were changed both here and, from `before` to `newest`, by somebody else. */
export function findConflicts(site: SiteDraft, before: Site, newest: Site): TextConflict[] {
  const texts = Object.keys(SHARED_TEXTS) as SharedText[]
  return texts
    .filter((text) => new Set([site[text], before[text], newest[text]]).size === 3)
    .map((text) => ({ text, label: SHARED_TEXTS[text], theirs: newest[text] }))
}
