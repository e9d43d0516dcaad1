import { expect, it } from 'vitest'
import type { Client } from '../types/client'
import type { ScheduledReport } from '../types/scheduledReport'
import {
  findPayrollsWithout,
  findReportsToNarrow,
  findReportsWithout,
  findSitesPaidTwice,
  isAboutAllOthers,
} from './reportOffers'

const MILL = { id: 'mill', name: 'Mill', clientName: 'Acme' }
const SITES = [
  MILL,
  { id: 'dock', name: 'Dock', clientName: 'Bayline' },
  { id: 'pier', name: 'Pier', clientName: 'Bayline' },
]
const CLIENTS = [
  { id: 'a', name: 'Acme', contactEmail: 'cfo@acme.test; owen@manager.test' },
  { id: 'b', name: 'Bayline', contactEmail: 'Kim@bayline.test; owen@manager.test' },
] as Client[]
const NEW_SITE = { id: 'shed', name: 'Shed', clientName: 'Bayline' }
const LEFT = [{ site_id: 'quay', client_id: 'b', client_name: 'Bayline' }]

it.each<[string, Partial<ScheduledReport>[], string[]]>([
  ['of other sites of the client', [{ siteIds: ['mill', 'dock'], recipients: ['cfo@acme.test'] }], ['0']],
  ['of all sites, or of this one', [{ siteIds: null }, { siteIds: ['shed', 'dock'] }], []],
  [
    'of a deleted site of the client',
    [{ siteIds: ['quay'], leftSites: LEFT, recipients: ['desk@bayline.test'] }],
    ['0'],
  ],
  [
    'that went over to somebody else since',
    [{ siteIds: ['mill'], leftSites: LEFT, recipients: ['cfo@acme.test'] }],
    [],
  ],
  [
    'for one payroll of each bookkeeper, the one that fits best',
    [
      { reportType: 'payroll_report', siteIds: ['mill', 'dock'], recipients: ['pay@books.test'] },
      { reportType: 'payroll_report', siteIds: ['pier'], recipients: ['pay@books.test'] },
      { reportType: 'payroll_report', siteIds: ['dock'], recipients: ['other@books.test'] },
      { reportType: 'payroll_report', siteIds: ['dock'], recipients: ['pay@books.test'], frequency: 'monthly' },
    ],
    ['1', '2', '3'],
  ],
  [
    'for no second payroll',
    [
      { reportType: 'payroll_report', siteIds: ['shed', 'mill'], recipients: ['pay@books.test'] },
      { reportType: 'payroll_report', siteIds: ['pier'], recipients: ['other@books.test'] },
    ],
    [],
  ],
])('offers a new site for reports %s', (_, reports, expected) => {
  const all = reports.map((report, n) => ({ leftSites: [], recipients: [], ...report, id: String(n) }))
  const offered = findReportsWithout(NEW_SITE, all as unknown as ScheduledReport[], SITES, CLIENTS)
  expect(offered.map(({ id }) => id)).toEqual(expected)
})

it.each<[boolean, string, string[], string[]]>([
  [true, 'all others', ['mill', 'dock', 'pier'], ['kim@bayline.test']],
  [false, 'some', ['dock'], ['owners@dock.test']],
  [false, 'all others for nobody', ['dock', 'pier'], []],
])('proposes (%s) a new site for a report about %s', (expected, _, siteIds, recipients) => {
  const report = { siteIds, recipients } as ScheduledReport
  expect(isAboutAllOthers(NEW_SITE, report, [...SITES, NEW_SITE])).toBe(expected)
})

it('finds what people outside read of all sites, when a client gets the first one', () => {
  const reports = [
    { id: 'client', siteIds: null, recipients: ['boss@agency.test', 'pat@acme.test'] },
    { id: 'agency', siteIds: null, recipients: ['Boss@agency.test'] },
    { id: 'chosen', siteIds: ['mill'], recipients: ['pat@acme.test'] },
    { id: 'payroll', siteIds: null, recipients: ['pay@books.test'], reportType: 'payroll_report' },
  ] as ScheduledReport[]
  const find = (sites: typeof SITES) =>
    findReportsToNarrow(NEW_SITE, reports, [...sites, NEW_SITE], ['boss@agency.test']).map(({ id }) => id)
  expect([SITES.slice(0, 1), SITES, []].map(find)).toEqual([['client'], [], ['client']])
})

const [BOOKS, BOSS] = [{ recipients: ['pay@books.test'] }, { recipients: ['boss@agency.test'] }]
it.each<[string, number[], Partial<ScheduledReport>[], typeof SITES?]>([
  ['none of chosen sites has it', [0], [{ siteIds: ['dock'] }, { siteIds: ['shed'], isActive: false }]],
  ['one has it', [], [{ siteIds: ['dock'] }, { siteIds: ['shed'] }]],
  ['the bookkeeper gets one of all sites', [], [{ siteIds: ['dock'] }, { siteIds: null }]],
  ['the owner alone gets one of all sites', [0], [{ siteIds: ['mill', 'dock', 'pier'] }, { siteIds: null, ...BOSS }]],
  [
    'the owner reads of all, two bookkeepers share the others',
    [0, 1],
    [
      { siteIds: ['mill', 'dock'] },
      { siteIds: ['pier'], recipients: ['other@books.test'] },
      { siteIds: null, ...BOSS },
    ],
  ],
  ['another one tells of a single client', [], [{ siteIds: ['dock'] }, { siteIds: null, ...BOSS }]],
  [
    "the only other site's client gets the hours there",
    [],
    [{ siteIds: ['mill'] }, { siteIds: null, ...BOSS }],
    [MILL],
  ],
  ['nobody pays by reports', [], [{ siteIds: ['dock'], reportType: 'shift_summary' }]],
])('finds the payrolls in which a new site is missing: %s', (_, expected, reports, sites = SITES) => {
  const all = reports.map((report) => ({ reportType: 'payroll_report', isActive: true, ...BOOKS, ...report }))
  const found = findPayrollsWithout(NEW_SITE, all as ScheduledReport[], sites)
  expect(found.map((report) => all.indexOf(report as never))).toEqual(expected)
})

it('finds the sites that two payers of one rhythm have', () => {
  const payroll = (siteIds: string[] | null, frequency = 'weekly') =>
    ({ reportType: 'payroll_report', isActive: true, frequency, siteIds }) as ScheduledReport
  const reports = [payroll(['mill', 'dock']), payroll(['dock']), payroll(['mill', 'pier'], 'monthly'), payroll(null)]
  expect(findSitesPaidTwice(reports, SITES)).toEqual([{ site: SITES[1], payrolls: reports.slice(0, 2) }])
})

it("offers a new client's site for the office's own reports about all others", () => {
  const siteIds = SITES.map(({ id }) => id)
  const all = [
    { id: 'own', siteIds, recipients: ['boss@agency.test'] },
    { id: 'some', siteIds: ['mill'], recipients: ['boss@agency.test'] },
    { id: 'read by a client, too', siteIds, recipients: ['boss@agency.test', 'cfo@acme.test'] },
    { id: 'for strangers', siteIds, recipients: ['owen@manager.test'] },
  ].map((report) => ({ leftSites: [], reportType: 'incident_report', ...report })) as unknown as ScheduledReport[]
  const first = { id: 'lab', name: 'Lab', clientName: 'Kestrel' }
  const offered = findReportsWithout(first, all, SITES, CLIENTS, ['boss@agency.test'])
  expect(offered.map(({ id }) => id)).toEqual(['own'])
})
