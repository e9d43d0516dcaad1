import { expect, test } from 'vitest'
import { classifyIncidentLine, groupCheckpointLines, selectShownDetails } from './reportLines'

test('groups the details of checkpoints and knows which were never scanned', () => {
  const groups = groupCheckpointLines([
    'Two rounds were walked.',
    '**Checkpoint: – Main Gate**',
    'Late by 12 minutes',
    'Scanned 4 times',
    'CHECKPOINT: Roof',
    '**Last  scanned:** Never',
  ])
  expect(groups?.map(({ name, scanned }) => [name, scanned])).toEqual([
    ['', true],
    ['Main Gate', true],
    ['Roof', false],
  ])
  expect(groups?.map(selectShownDetails)).toEqual([
    ['Two rounds were walked.'],
    ['Scanned 4 times'],
    ['**Last  scanned:** Never'],
  ])
  expect(groupCheckpointLines(['Covered: 4 of 5'])).toBeNull()
})

test.each([
  ['**Water leak** - Ceiling drips - bay 41', 'Water leak', 'Ceiling drips - bay 41', 'Property'],
  ['Information desk closed', 'Information desk closed', '', 'Notice'],
  ['**Observation:** door ajar', 'Observation: door ajar', '', 'Note'],
  ['Trespasser - left', 'Trespasser', 'left', 'Security'],
])('reads the incident line %j', (line, title, note, kind) => {
  expect(classifyIncidentLine(line)).toEqual({ title, note, kind })
})

test.each([
  ['A notebook burns in bay 2 - Fire incident, high severity, reported at 2:10 AM.', 'Fire', 'Security'],
  ['**Property, low severity:** Information board torn down', 'Property', 'Property'],
])('takes the category that the line states: %s', (line, category, kind) => {
  expect(classifyIncidentLine(line)).toMatchObject({ category, kind })
})
