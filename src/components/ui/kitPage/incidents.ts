export interface ExampleIncident {
  id: string
  at: number
  severity: 'CRITICAL' | 'HIGH' | 'MEDIUM' | 'LOW'
  title: string
  site: string
  officer: string
  isReviewed: boolean
}

const TITLES: [string, ExampleIncident['severity']][] = [
  ['Forced gate at cold storage', 'CRITICAL'],
  ['Lamp out in the north stairwell', 'LOW'],
  ['Vehicle parked across the fire lane', 'MEDIUM'],
  ['Smoke from the bin beside dock 4', 'HIGH'],
  ['Visitor without a badge in the server corridor', 'MEDIUM'],
  ['Water on the floor of the loading ramp', 'LOW'],
  ['Pharmacy door found unlocked', 'HIGH'],
]
const SITES = ['Harbour Logistics', 'Northgate Mall', 'Riverside Clinic', 'Solar Park East', 'Kestrel Tower']
const OFFICERS = ['Marcus Reed', 'Elena Torres', 'Priya Nair', 'Jonas Weber', 'Ifeoma Okafor', 'Dana Whitfield']
const NEWEST = Date.UTC(2026, 2, 5, 14, 9)
const STEP_MS = 47 * 60_000

/** A year's worth, newest first: as many as a table must carry without becoming slow. */
export const INCIDENTS: ExampleIncident[] = Array.from({ length: 2000 }, (_, index) => {
  const [title, severity] = TITLES[(index * 5) % TITLES.length] as (typeof TITLES)[number]
  return {
    id: `IN-${String(4210 - index).padStart(4, '0')}`,
    at: NEWEST - index * STEP_MS,
    severity,
    title,
    site: SITES[(index * 3) % SITES.length] ?? '',
    officer: OFFICERS[(index * 7 + (index >> 2)) % OFFICERS.length] ?? '',
    isReviewed: index > 2 && index % 4 !== 0,
  }
})
