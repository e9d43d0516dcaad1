/** Which state an address names, and whether its coordinates can be right. */
import { type Box, isInLosAngeles, isInside, looksLikeLosAngelesAddress } from './validLocation'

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

/** States with a single time zone, but for a few villages at their borders. */
const STATES_BY_TIME_ZONE = {
  'America/New_York': 'CT DC DE GA MA MD ME NC NH NJ NY OH PA RI SC VA VT WV',
  'America/Chicago': 'AL AR IA IL LA MN MO MS OK WI',
  'America/Denver': 'CO MT NM UT WY',
  'America/Phoenix': 'AZ',
  'America/Los_Angeles': 'CA NV WA',
  'America/Anchorage': 'AK',
  'Pacific/Honolulu': 'HI',
}

/** At the end alone: streets and towns are named after other states. */
const STATE_NAME = new RegExp(
  `(${Object.values(US_STATE_NAMES).join('|')})(?:,?\\s*\\d{5}(?:-\\d{4})?)?(?:,?\\s*(?:USA?|United States.*))?$`,
  'i',
)

const STATE_CODES = [
  /,\s*([a-z]{2})\s+\d{5}/i,
  /,\s*([a-z]{2})\s*$/i,
  /,\s*([a-z]{2}),?\s*\d{5}/i,
  // Many people write "Boston MA 02108".
  /\s([a-z]{2}),?\s+\d{5}(?:-\d{4})?(?:,\D*)?$/i,
  /,[^,\d]+\s([a-z]{2})\s*$/i,
]

/** The two-letter code, in capitals. */
export function extractStateFromAddress(address: string): string | undefined {
  for (const pattern of STATE_CODES) {
    const code = pattern.exec(address.trim())?.[1]?.toUpperCase()
    if (code && code in US_STATE_NAMES) return code
  }
  const named = STATE_NAME.exec(address.trim())?.[1]?.toLowerCase()
  return Object.keys(US_STATE_NAMES).find((code) => US_STATE_NAMES[code]?.toLowerCase() === named)
}

/** The IANA zone of the address; none where its state has several. */
export function findStateTimeZone(address: string): string | undefined {
  const state = extractStateFromAddress(address)
  return Object.entries(STATES_BY_TIME_ZONE).find(([, states]) => state && states.split(' ').includes(state))?.[0]
}

const UNITED_STATES: Box[] = [
  { lat: [24.5, 49.5], lng: [-125, -66] },
  { lat: [51, 71], lng: [-180, -130] },
  { lat: [18.5, 22.5], lng: [-161, -154] },
]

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
