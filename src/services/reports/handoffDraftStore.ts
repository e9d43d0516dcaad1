/** Notes for the next officer, kept on the device until the shift is closed: one draft for each shift. */
import { createLogger } from '../../config/logger'

const logger = createLogger('EndShiftSheet')

/** The recipient "all incoming officers". */
export const HANDOFF_BROADCAST = '__broadcast__'

export interface HandoffDraft {
  notes: string
  /** `HANDOFF_BROADCAST`, or the id of one officer. */
  selectedOfficer: string
  /** The section for the notes is open. */
  showSection: boolean
}

export const EMPTY_HANDOFF_DRAFT: HandoffDraft = { notes: '', selectedOfficer: HANDOFF_BROADCAST, showSection: false }

export function handoffDraftKey(guardId: string, siteId: string, shiftId: string): string {
  return `tq_end_shift_handoff_draft:${guardId}:${siteId}:${shiftId}`
}

export function readHandoffDraft(key: string): HandoffDraft | null {
  try {
    const stored = JSON.parse(localStorage.getItem(key) ?? 'null')
    if (!stored) return null
    const { notes, selectedOfficer, showSection } = stored
    const hasRecipient = typeof selectedOfficer === 'string' && selectedOfficer.trim() !== ''
    return {
      notes: typeof notes === 'string' ? notes : '',
      selectedOfficer: hasRecipient ? selectedOfficer : HANDOFF_BROADCAST,
      showSection: Boolean(showSection),
    }
  } catch (error) {
    logger.warn('Failed to read handoff draft', error)
    return null
  }
}

export function saveHandoffDraft(key: string, draft: HandoffDraft): void {
  const { notes, selectedOfficer, showSection } = draft
  const isEmpty = !showSection && !notes.trim() && selectedOfficer === HANDOFF_BROADCAST
  try {
    if (isEmpty) localStorage.removeItem(key)
    else localStorage.setItem(key, JSON.stringify({ notes, selectedOfficer, showSection }))
  } catch (error) {
    logger.warn('Failed to persist handoff draft', error)
  }
}

export function clearHandoffDraft(key: string): void {
  try {
    localStorage.removeItem(key)
  } catch (error) {
    logger.warn('Failed to clear handoff draft', error)
  }
}
