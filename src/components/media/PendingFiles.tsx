import { PENDING_FILES } from '../../utils/reports/incidentMedia'

export function PendingFiles() {
  return <p className="text-sm text-warning">{PENDING_FILES}</p>
}
