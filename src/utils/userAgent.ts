import type { DeviceDescription, DeviceType } from '../types/session'

// The first entry with a matching word wins: most browsers name their ancestors as well.
const DEVICE_TYPES: [DeviceType, RegExp][] = [
  ['tablet', /tablet|ipad|playbook|silk/],
  ['mobile', /mobile|iphone|ipod|android|blackberry|opera mini|iemobile/],
  ['desktop', /windows|macintosh|linux/],
]
const BROWSERS: [string, RegExp][] = [
  ['Firefox', /firefox/],
  ['Edge', /edg/],
  ['Opera', /opr|opera/],
  ['Chrome', /chrome/],
  ['Safari', /safari/],
]
const OPERATING_SYSTEMS: [string, RegExp][] = [
  ['Android', /android/],
  ['iOS', /iphone|ipad|ipod/],
  ['Windows', /windows/],
  ['macOS', /mac/],
  ['Linux', /linux/],
]

export function parseUserAgent(userAgent: string): DeviceDescription {
  const text = userAgent.toLowerCase()
  return {
    deviceType: findMatch(DEVICE_TYPES, text) ?? 'unknown',
    browser: findMatch(BROWSERS, text) ?? 'Unknown',
    os: findMatch(OPERATING_SYSTEMS, text) ?? 'Unknown',
  }
}

function findMatch<Name extends string>(entries: [Name, RegExp][], text: string): Name | undefined {
  return entries.find(([, pattern]) => pattern.test(text))?.[0]
}
