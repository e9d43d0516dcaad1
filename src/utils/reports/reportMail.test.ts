import { expect, it } from 'vitest'
import { buildReportMail, buildSiteReportMail, reportMarkdownToEmailHtml } from './reportMail'

const HOSTILE = `<img src=x onerror="alert('x')">`

it.each([
  ['### Gate', /^<h3 [^>]*uppercase[^>]*>Gate<\/h3>$/],
  ['## Gate', /^<h2 [^>]*border-bottom[^>]*>Gate<\/h2>$/],
  ['# Gate', /^<h1 [^>]*>Gate<\/h1>$/],
  ['a **b** c **d**', /^a <strong[^>]*>b<\/strong> c <strong[^>]*>d<\/strong>$/],
  ['  - Gate', /^<span [^>]*padding-left[^>]*>&bull; Gate<\/span>$/],
  ['12. Gate', /^<span [^>]*padding-left[^>]*>Gate<\/span>$/],
  ['a\n\n- b', /^a<br><br><span[^>]*>&bull; b<\/span>$/],
  [`# ${HOSTILE}`, /^<h1 [^>]*>&lt;img src=x onerror=&quot;alert\(&#0?39;x&#0?39;\)&quot;&gt;<\/h1>$/],
  [undefined, /^$/],
])('shows the report line %j', (text, html) => {
  expect(reportMarkdownToEmailHtml(text)).toMatch(html)
})

it('keeps names out of the markup and the subject on one line', () => {
  const mail = buildReportMail('## Quiet', HOSTILE, ' R-1\r\nBcc: x@mill.test ')
  expect(mail).toMatchObject({ subject: `Shift Report: ${HOSTILE} (R-1 Bcc: x@mill.test)`, text: '## Quiet' })
  expect(mail.html).toContain('Officer: &lt;img')
  expect(mail.html).not.toContain('<img')
})

it('attaches a site report with letters of every script', () => {
  const page = `<p>Склад № 7 – 倉庫</p>${'x'.repeat(40_000)}`
  const request = { to: '', subject: 'S', filename: 'site.html', htmlContent: page }
  const mail = buildSiteReportMail({ ...request, siteName: '<Mill>', periodLabel: 'March' })
  expect(Buffer.from(mail.attachments?.[0]?.content ?? '', 'base64').toString('utf8')).toBe(page)
  expect(mail.html).toMatch(/Site: &lt;Mill&gt;.*Period: March/s)
  const announcement = 'Attached is the requested Tarvoxen Quarn site patrol report.'
  expect(mail.text).toBe(`${announcement}\nSite: <Mill>\nPeriod: March`)
  const unnamed = buildSiteReportMail(request)
  expect([unnamed.text, unnamed.html]).toEqual([announcement, expect.stringContaining('Site: Site')])
})
