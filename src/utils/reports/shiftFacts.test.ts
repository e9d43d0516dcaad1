import { expect, it } from 'vitest'
import { gatherShiftFacts } from './shiftFacts'

it.each([
  ['Verified Checkpoint:   Dock', { checkpointName: 'Gate', scanVerified: false }, 'Gate', false],
  ['verified checkpoint:   Dock', null, 'Dock', true],
  ['Tag read', null, 'Unknown', true],
])('reads of "%s" %o the checkpoint %s, verified: %s', (content, metadata, name, verified) => {
  const entries = [{ id: 's1', type: 'SCAN', content, metadata, timestamp: 1 }]
  const shift = { shiftStartTime: 0, shiftEndTime: 2, checkpoints: [], locationPingCount: 0 }
  expect(gatherShiftFacts({ ...shift, entries }).checkpoints).toMatchObject([{ name, verified }])
})
