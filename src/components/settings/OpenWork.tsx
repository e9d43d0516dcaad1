import { useEffect } from 'react'
import { useLoad } from '../../controllers/useLoad'
import { countOpenWork } from '../../services/organizationService'
import { countOf } from '../../utils/countOf'

/** Somebody may call for help while the question is open. */
const RECOUNT_MS = 10_000

/** One sentence on whom the end of an agency, or its suspension, would leave alone; nothing where there is nobody. */
export function OpenWork({ organizationId }: { organizationId: string }) {
  const { data, reload } = useLoad(() => countOpenWork(organizationId), [organizationId])
  useEffect(() => {
    const timer = setInterval(() => void reload(), RECOUNT_MS)
    return () => clearInterval(timer)
  }, [reload])
  if (!data) return null
  const { officers, calls } = data
  const parts = [
    officers > 0 && `${countOf(officers, 'officer')} ${officers === 1 ? 'is' : 'are'} on patrol`,
    calls > 0 && `${countOf(calls, 'call')} for help ${calls === 1 ? 'is' : 'are'} open`,
  ].filter(Boolean)
  return parts.length > 0 && <strong className="text-foreground"> {parts.join(' and ')}.</strong>
}
