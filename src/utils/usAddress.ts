/** Which state an address names, and whether its coordinates can be right. */

export const US_STATE_NAMES: Record<string, string> = {
  AL: 'Alabama',
  AK: 'Alaska',
  AZ: 'Arizona',
  AR: 'Arkansas',
  CA: 'California',
  CO: 'Colorado',
  CT: 'Connecticut',
  DE: 'Delaware',
  FL: 'Florida',
  GA: 'Georgia',
  HI: 'Hawaii',
  ID: 'Idaho',
  IL: 'Illinois',
  IN: 'Indiana',
  IA: 'Iowa',
  KS: 'Kansas',
  KY: 'Kentucky',
  LA: 'Louisiana',
  ME: 'Maine',
  MD: 'Maryland',
  MA: 'Massachusetts',
  MI: 'Michigan',
  MN: 'Minnesota',
  MS: 'Mississippi',
  MO: 'Missouri',
  MT: 'Montana',
  NE: 'Nebraska',
  NV: 'Nevada',
  NH: 'New Hampshire',
  NJ: 'New Jersey',
  NM: 'New Mexico',
  NY: 'New York',
  NC: 'North Carolina',
  ND: 'North Dakota',
  OH: 'Ohio',
  OK: 'Oklahoma',
  OR: 'Oregon',
  PA: 'Pennsylvania',
  RI: 'Rhode Island',
  SC: 'South Carolina',
  SD: 'South Dakota',
  TN: 'Tennessee',
  TX: 'Texas',
  UT: 'Utah',
  VT: 'Vermont',
  VA: 'Virginia',
  WA: 'Washington',
  WV: 'West Virginia',
  WI: 'Wisconsin',
  WY: 'Wyoming',
  DC: 'District of Columbia',
}

const STATE_NAMES = new RegExp(Object.values(US_STATE_NAMES).join('|'), 'gi')

const STATE_CODES = [/,\s*([a-z]{2})\s+\d{5}/i, /,\s*([a-z]{2})\s*$/i, /,\s*([a-z]{2}),?\s*\d{5}/i]

/** The two-letter code, in capitals. */
export function extractStateFromAddress(address: string): string | undefined {
  for (const pattern of STATE_CODES) {
    const code = pattern.exec(address)?.[1]
    if (code) return code.toUpperCase()
  }
  // The last one: streets and towns are named after other states. Matched whole, West Virginia is not Virginia.
  const named = address.match(STATE_NAMES)?.at(-1)?.toLowerCase()
  return Object.keys(US_STATE_NAMES).find((code) => US_STATE_NAMES[code]?.toLowerCase() === named)
}

const LOS_ANGELES_WORDS = [
  /los\s*angeles|hollywood|beverly\s*hills|santa\s*monica|pasadena|glendale|burbank|long\s*beach|anaheim|irvine/i,
  /orange\s*county/i,
  /,\s*la\s*,/i,
  /,\s*la\s+\d{5}/i,
  /,\s*ca\s*\d{5}/i,
  /,\s*california\s/i,
]

export function looksLikeLosAngelesAddress(address: string): boolean {
  return LOS_ANGELES_WORDS.some((words) => words.test(address))
}

interface Box {
  lat: [number, number]
  lng: [number, number]
}

const LOS_ANGELES_BOUNDS: Box = { lat: [33.5, 34.5], lng: [-118.9, -117.3] }
const UNITED_STATES: Box[] = [
  { lat: [24.5, 49.5], lng: [-125, -66] },
  { lat: [51, 71], lng: [-180, -130] },
  { lat: [18.5, 22.5], lng: [-161, -154] },
]

export function isInLosAngeles(lat: number, lng: number): boolean {
  return isInside(LOS_ANGELES_BOUNDS, lat, lng)
}

/** Whether a site's stored coordinates can be trusted; geocoders like to answer with Los Angeles. */
export function validateCoordinatesForAddress(
  lat: number,
  lng: number,
  address: string,
): { valid: boolean; reason?: string } {
  const state = extractStateFromAddress(address)
  if (isInLosAngeles(lat, lng) && !looksLikeLosAngelesAddress(address) && state && state !== 'CA') {
    const reason = `Coordinates are in Los Angeles but address is in ${US_STATE_NAMES[state] ?? state}`
    return { valid: false, reason }
  }
  if (!UNITED_STATES.some((box) => isInside(box, lat, lng))) {
    return { valid: false, reason: 'Coordinates are outside the United States' }
  }
  return { valid: true }
}

function isInside({ lat: [south, north], lng: [west, east] }: Box, lat: number, lng: number): boolean {
  return lat >= south && lat <= north && lng >= west && lng <= east
}
