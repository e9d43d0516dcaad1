import { expect, test } from 'vitest'
import { tellColleagueIncidents } from './compliance'
import { selectDocumentText } from './documentText'

const TEXT = `# Shift Report: Yard
## Executive Summary
**Officer:** Ana
- **Duration:** 8 hours
A quiet night.

## Shift Summary
- **Total Scans:** 4
## Incidents
### Fire
- A skip burnt.
## Observations
### Alarm
- **Duration:** 10 minutes
---`

test('leaves out what head and facts tell, headings without a line included', () => {
  expect(selectDocumentText(TEXT, true)).toBe(
    '## Executive Summary\nA quiet night.\n\n## Observations\n### Alarm\n- **Duration:** 10 minutes\n---',
  )
  const forMail = selectDocumentText(TEXT, true, false)
  expect(forMail).toContain('**Officer:** Ana')
  expect(forMail).not.toContain('A skip burnt')
  const withoutFacts = selectDocumentText(TEXT, false)
  expect(withoutFacts).toContain('- A skip burnt.')
  expect(withoutFacts).toContain('Total Scans')
  expect(withoutFacts).not.toContain('Ana')
  expect(selectDocumentText(undefined, true)).toBe('')
  expect(selectDocumentText('Text alone', true)).toBe('Text alone')
})

test.each([1, 2])('leaves to the list of incidents what colleagues reported: %i', (count) => {
  const text = `## Summary\nEvery checkpoint was scanned. ${tellColleagueIncidents(count)} Unfinished.`
  expect(selectDocumentText(text, true)).toBe('## Summary\nEvery checkpoint was scanned. Unfinished.')
  expect(selectDocumentText(text, false)).toBe(text)
})
