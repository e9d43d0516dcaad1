import { expect, it } from 'vitest'
import { gatherShiftFacts } from './shiftFacts'

it.each([
  ['Verified Checkpoint:   Dock', { checkpointName: 'Gate' }, 'Gate'],
  ['verified checkpoint:   Dock', null, 'Dock'],
  ['Tag read', null, 'Unknown'],
])('names the checkpoint of "%s" %o', (content, metadata, name) => {
  const entries = [{ id: 's1', type: 'SCAN', content, metadata, timestamp: 1 }]
  const shift = { shiftStartTime: 0, shiftEndTime: 2, checkpoints: [], locationPingCount: 0 }
  expect(gatherShiftFacts({ ...shift, entries }).checkpoints).toMatchObject([{ name }])
})
