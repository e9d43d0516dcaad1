import { expect, it } from 'vitest'
import { parseUserAgent } from './userAgent'

it.each([
  ['Mozilla/5.0 (iPad; CPU OS 16_0 like Mac OS X) Version/16.0 Mobile/15E148 Safari/604.1', 'tablet', 'Safari', 'iOS'],
  ['Mozilla/5.0 (Windows NT 10.0) Chrome/120.0 Safari/537.36 Edg/120.0', 'desktop', 'Edge', 'Windows'],
  ['Mozilla/5.0 (Windows NT 10.0) Chrome/120.0 Safari/537.36 OPR/106.0', 'desktop', 'Opera', 'Windows'],
  ['Mozilla/5.0 (Linux; Android 14; Pixel 8) Chrome/120.0 Mobile Safari/537.36', 'mobile', 'Chrome', 'Android'],
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 14.1; rv:120.0) Firefox/120.0', 'desktop', 'Firefox', 'macOS'],
  ['', 'unknown', 'Unknown', 'Unknown'],
])('reads "%s"', (userAgent, deviceType, browser, os) => {
  expect(parseUserAgent(userAgent)).toEqual({ deviceType, browser, os })
})
