export const LOCAL_REPORT_HEAD = '# Shift Report (Locally Generated)'
/** Ends the text that the end of watch makes up itself. */
export const END_SHIFT_REPORT_MARK = '*Locally generated summary*'

/** Whether the text was put together on the device, by the end of watch or by the service that asks the AI. */
export function isLocalReport(summary: string): boolean {
  return summary.startsWith(LOCAL_REPORT_HEAD) || summary.trimEnd().endsWith(END_SHIFT_REPORT_MARK)
}
