import { describe, expect, it, test } from 'vitest'
import {
  classifyRecommendationPriority,
  parseReportMarkdown,
  reportMarkdownToHtml,
  splitBoldRuns,
} from './reportParser'

describe('sections', () => {
  test.each([
    ['## Patrol Summary', 'executive-summary', 'Patrol Summary'],
    ['## Incident Timeline', 'incidents', 'Incident Timeline'],
    ['## Patrol Timeline', 'compliance', 'Patrol Timeline'],
    ['## Key Metrics', 'text', 'Key Metrics'],
    ['# Night Shift', 'header', 'Night Shift'],
    ['### Gate', 'subheader', 'Gate'],
    ['OBSERVATIONS', 'observations', 'Observations'],
    ['GATE', 'text', 'Gate'],
  ])('%s opens %s', (line, type, title) => {
    expect(parseReportMarkdown(line)).toEqual([expect.objectContaining({ type, title, content: [] })])
  })

  test.each(['ABC', 'GATE 2', 'GATE-B', '#### Deep', '#Tag', '#', '**Officer:** Ana', '1) first'])(
    '%s is a line of text',
    (line) => {
      expect(parseReportMarkdown(line)).toEqual([
        { type: 'executive-summary', title: 'Report Details', level: 2, content: [line] },
      ])
    },
  )

  it('takes off bullets and numbers, and skips rules and empty lines', () => {
    const [section] = parseReportMarkdown('## Notes\r\n- **Scans:** 4\r\n\r\n---\r\n2. Second\r\n* Third')
    expect(section?.content).toEqual(['**Scans:** 4', 'Second', 'Third'])
    expect(parseReportMarkdown(' \n ')).toEqual([])
  })
})

it('cuts out bold runs and leaves single asterisks', () => {
  expect(splitBoldRuns('a **b** * c')).toEqual([
    { text: 'a ', isBold: false },
    { text: 'b', isBold: true },
    { text: ' * c', isBold: false },
  ])
})

test.each([
  ['The lock must be replaced; staff should know', 'high'],
  ['Consider a second lamp', 'medium'],
  ['Fine as it is', 'low'],
])('%s: %s', (line, priority) => {
  expect(classifyRecommendationPriority(line)).toBe(priority)
})

describe('HTML', () => {
  const toHtml = (text: string) => reportMarkdownToHtml(text).replace(/ style="[^"]*"/g, '')

  test.each([
    ['', ''],
    ['# Title\ntext', '<br>text'],
    ['## A **b**', '<h2>A <strong>b</strong></h2>'],
    ['text\n\n\n- one\n2. two', 'text<br><div>one</div><br><div>two</div>'],
    ['* kept\n---', '* kept<br>---'],
    ['a\n\nb', 'a</p><p>b'],
    [`<img src=x onerror="alert('x')">`, '&lt;img src=x onerror=&quot;alert(&#39;x&#39;)&quot;&gt;'],
  ])('%j', (text, html) => {
    expect(toHtml(text)).toBe(html)
  })

  test('takes no longer for a text of nothing but empty lines', () => {
    const start = performance.now()
    toHtml('\n'.repeat(40_000))
    expect(performance.now() - start).toBeLessThan(1000)
  })
})
