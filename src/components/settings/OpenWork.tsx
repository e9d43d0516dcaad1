import { useLoad } from '../../controllers/useLoad'
import { countOpenWork } from '../../services/organizationService'
import { countOf } from '../../utils/countOf'

/** One sentence on whom the end of an agency, or its suspension, would leave alone; nothing where there is nobody. */
export function OpenWork({ organizationId }: { organizationId: string }) {
  const { data } = useLoad(() => countOpenWork(organizationId), [organizationId])
  if (!data) return null
  const { officers, calls } = data
  const parts = [
    officers > 0 && `${countOf(officers, 'officer')} ${officers === 1 ? 'is' : 'are'} on patrol`,
    calls > 0 && `${countOf(calls, 'call')} for help ${calls === 1 ? 'is' : 'are'} open`,
  ].filter(Boolean)
  return parts.length > 0 && <strong className="text-foreground"> {parts.join(' and ')}.</strong>
}
