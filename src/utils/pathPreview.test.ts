import { expect, test } from 'vitest'
import { drawPathPreview, type MappedGuard } from './pathPreview'

const HERE = { lat: 37.8, lng: -122.3, timestamp: 1 }
const guard = (path: MappedGuard['path']) => ({ id: 'g', path })

test('a single point lies in the middle, and two north of each other on one line', () => {
  expect(drawPathPreview({ highlightLocation: HERE }).highlight).toEqual({
    x: expect.closeTo(500),
    y: expect.closeTo(500),
  })
  const north = { ...HERE, lat: 37.801 }
  const { highlight, guards } = drawPathPreview({ highlightLocation: HERE, guards: [guard([north])] })
  expect([highlight?.x, guards[0]?.position?.x]).toEqual([expect.closeTo(500), expect.closeTo(500)])
  expect(guards[0]?.position?.y).toBeLessThan(highlight?.y ?? 0)
})

test('unusable points are left out, and colours go round', () => {
  const broken = { ...HERE, lat: Number.NaN }
  const far = { ...HERE, lng: -122.29 }
  const { site, guards } = drawPathPreview({
    site: { location: { lat: 0, lng: 0 } },
    guards: [guard([broken, HERE]), ...Array(4).fill(guard([HERE, broken, far]))],
  })
  expect(site).toBeNull()
  expect(guards.map(({ color }) => color)).toEqual(['#22d3ee', '#f59e0b', '#10b981', '#ef4444', '#22d3ee'])
  expect(guards[0]?.outline).toBeNull()
  expect(guards[1]?.outline).toMatch(/^M [\d.]+ 500\.00 L [\d.]+ 500\.00$/)
})
