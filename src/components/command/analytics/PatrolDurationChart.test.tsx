import { render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { PatrolDurationChart } from './PatrolDurationChart'

test('says how many sites it leaves out', () => {
  const times = { avgDurationHours: 8, totalPatrols: 30, minDuration: 7, maxDuration: 9 }
  render(
    <PatrolDurationChart
      data={Array.from({ length: 25 }, (_, n) => ({ ...times, siteId: `${n}`, siteName: `Site ${n}` }))}
    />,
  )
  expect(screen.getAllByRole('listitem')).toHaveLength(8)
  expect(screen.queryByText('These are the 8 with the most patrols, of 25.')).not.toBeNull()
})
