import type { ToastContextValue } from '../../providers/ToastProvider'
import type { SavedReport } from '../../services/reports/reportFiles'

/** Says where the person finds the file. */
export function announceSavedReport(toast: ToastContextValue, { kind, file }: SavedReport): void {
  const isOnPhone = file.mode === 'native'
  if (kind === 'pdf') {
    if (isOnPhone) toast.success('PDF Saved', `Shift report saved to ${file.locationLabel}.`)
    else toast.success('PDF Downloaded', 'Shift report saved as PDF.')
  } else if (isOnPhone) {
    toast.success('Report Saved', `Report saved to ${file.locationLabel}.`)
  } else {
    toast.success('Report Downloaded', 'HTML report downloaded. You can print it from the downloaded file if needed.')
  }
}
