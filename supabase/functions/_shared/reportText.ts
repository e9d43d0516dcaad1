// The app's own reader of report texts, so that page and PDF never differ.
export { parseReportMarkdown, type ReportSection, splitBoldRuns } from '../../../src/utils/reports/reportParser.ts'
