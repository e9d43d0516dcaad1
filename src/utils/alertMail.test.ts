import { expect, it } from 'vitest'
import { buildAlertMail, formatAlertTime, formatAlertTypeLabel } from './alertMail'
import { buildIncidentActionUrl } from './webAppUrl'

it('escapes every value in the page and none in the texts', () => {
  const { subject, html, text } = buildAlertMail({
    type: 'MISSED_SCAN',
    details: 'Gate "A" & <b>',
    guardName: "O'Neil",
    guardPhone: '555 0100',
    siteName: '<Mill>',
    time: 'now',
    action: { label: 'View <it>', url: 'https://app.test/?a=1&b="2"' },
  })
  expect(subject).toBe("[ALERT] O'Neil at <Mill>: MISSED_SCAN")
  expect(text.split('\n')).toEqual([
    'MISSED SCAN',
    'Alert Type: MISSED_SCAN',
    "Officer: O'Neil, 555 0100",
    'Site: <Mill>',
    'Details: Gate "A" & <b>',
    'Time: now',
    'View <it>: https://app.test/?a=1&b="2"',
    'Do not reply to this email: nobody at your agency would get the answer.',
  ])
  for (const escaped of [
    'Gate &quot;A&quot; &amp; &lt;b&gt;',
    'O&#39;Neil',
    '&lt;Mill&gt;',
    'View &lt;it&gt;',
    'href="https://app.test/?a=1&amp;b=&quot;2&quot;"',
  ]) {
    expect(html).toContain(escaped)
  }
  expect(html).not.toMatch(/<b>|<Mill>|Severity|Incident ID/)
})

it('has words for what is missing', () => {
  expect([formatAlertTypeLabel('_'), formatAlertTypeLabel('GPS_OVERRIDE')]).toEqual(['Security Alert', 'GPS OVERRIDE'])
  expect(new Date(formatAlertTime('not a date')).getFullYear()).toBe(new Date().getFullYear())
  expect(formatAlertTime(0)).toBe(new Date(0).toLocaleString())
  expect(buildIncidentActionUrl()).toBeUndefined()
  expect(buildIncidentActionUrl('a/b')).toBe(`${window.location.origin}/dashboard?incident=a%2Fb#/incidents`)
})
