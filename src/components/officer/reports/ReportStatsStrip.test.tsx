import { render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import type { ShiftReport } from '../../../types/shiftReport'
import { ReportStatsStrip } from './ReportStatsStrip'

it('says of how many shifts the average speaks, where colleagues walk the rounds', () => {
  const show = (...scores: (number | null)[]) => {
    const reports = scores.map(
      (complianceScore, date) => ({ complianceScore, date, status: 'COMPLETED' }) as ShiftReport,
    )
    const { unmount } = render(<ReportStatsStrip reports={reports} />)
    const text = screen.getByText('Avg Compliance').parentElement?.textContent
    unmount()
    return text
  }
  expect(show(null, 0, null)).toBe('Avg Compliance0%in 1 shift')
  expect(show(null, null)).toBe('Avg ComplianceN/A')
  expect(show(90, 100)).not.toContain('shift')
})
