import { createContext, useContext } from 'react'
import { formatTimeUnder } from '../../utils/reports/reportDateTime'

/** The site's zone, for readers elsewhere; without it times are those of the device. */
export const ReportTimeZone = createContext<string | undefined>(undefined)

/** The day that stands above the times, such as "Dec 28"; those of other days tell theirs. */
export const ReportDay = createContext<string | undefined>(undefined)

export function useReportTime(): (time: number) => string {
  const timeZone = useContext(ReportTimeZone)
  const day = useContext(ReportDay)
  return (time) => formatTimeUnder(day, time, timeZone)
}
