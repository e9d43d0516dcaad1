import { createContext, useContext } from 'react'
import { formatReportTime } from '../../utils/reports/reportDateTime'

/** The site's zone, for readers elsewhere; without it times are those of the device. */
export const ReportTimeZone = createContext<string | undefined>(undefined)

export function useReportTime(): (time: number) => string {
  const timeZone = useContext(ReportTimeZone)
  return (time) => formatReportTime(time, undefined, timeZone)
}
