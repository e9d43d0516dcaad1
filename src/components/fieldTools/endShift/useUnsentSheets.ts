import { useLoad } from '../../../controllers/useLoad'
import { useAuth } from '../../../providers/AuthProvider'
import { isHalfWritten } from '../useKeptEntry'

const SHEETS: [sheet: string, name: string][] = [
  ['incident', 'incident report'],
  ['camera', 'photo'],
  ['checkIn', 'check-in'],
  ['note', 'note'],
]

/** What was being written when the phone ended the page, and nobody has taken up since. */
export function useUnsentSheets(): string[] {
  const userId = useAuth().currentUser?.id
  const { data } = useLoad(async () => {
    const findings = await Promise.all(SHEETS.map(([sheet]) => isHalfWritten(sheet, userId)))
    return SHEETS.flatMap(([, name], place) => (findings[place] ? name : []))
  }, [userId])
  return data ?? []
}
