import type { Person } from './agency'

export type Kind = 'incident' | 'observation' | 'photo' | 'check-in' | 'scan' | 'chat'

/** What an officer knows to have recorded. */
export interface Shift {
  id: string
  officer: Person
  /** As it was when the shift began. */
  site: { id: string; name: string; client: string }
  startedAt: number
  /** When its officer did something last. */
  lastSign: number
  words: { word: string; kind: Kind }[]
  photos: number
  scans: number
  /** What happened, to find out what went wrong. */
  story: string[]
}

/** All that is told of the shifts, and what was found to be wrong. */
export interface Ledger {
  shifts: Shift[]
  problems: string[]
}

let lastWord = 0

/** One that stands nowhere else. */
export const coinWord = () => `vexo${String(++lastWord).padStart(4, '0')}q`

export const findWords = (text: string) => [...new Set(text.toLowerCase().match(/vexo\d{4}q/g))].sort()
