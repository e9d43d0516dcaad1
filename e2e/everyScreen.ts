/** Every screen and dialog of the app with the presses that lead there, for tests that look at all of them. */
import type { Page } from '@playwright/test'

export interface Screen {
  name: string
  /** A path, or a mark that the menu's entry has. */
  start: string
  presses: (string | RegExp)[]
}

const list = (start: string, ...screens: [name: string, ...presses: (string | RegExp)[]][]): Screen[] =>
  screens.map(([name, ...presses]) => ({ name, start, presses }))

/** The one button that does something else when it is held. */
const HOLD = 'Tap to dictate, hold for text'

/** Alerts about her hold her name, too. */
const ELENA = /^Elena Torres$/

const ADMINISTRATOR = [
  ...list('#nav-command', ['command centre']),
  ...list(
    '#nav-sites',
    ['sites'],
    ['site', /^Lakeside/],
    ['site form', /^Lakeside/, 'Edit'],
    ['site form, protocols', /^Lakeside/, 'Edit', 'Protocols'],
    ['site form, checkpoints', /^Lakeside/, 'Edit', /^Checkpoints/],
    ['site form, checkpoint', /^Lakeside/, 'Manage', /^(Garage|Lobby|Main|Front|Roof)/],
    ['checkpoint label', /^Lakeside/, 'View QR'],
    ['checkpoint tag', /^Lakeside/, 'View Tag ID'],
    ['site deletion', /^Lakeside/, 'Delete Site'],
    ['new site', 'Add New Site'],
    ['clients', /^Clients/],
    ['client', /^Clients/, /^Merritt/],
    ['client form', /^Clients/, /^Merritt/, 'Edit'],
    ['new client', /^Clients/, 'Add New Client'],
  ),
  ...list(
    '#nav-personnel',
    ['personnel'],
    ['removed officers', 'Show Removed Officers'],
    ['officer removal', 'Delete Elena Torres'],
    ['invitation', /^Invite/],
    ['deletion of invitations', 'Clear All Invites'],
    ['officer', ELENA],
    ['officer form', ELENA, 'Edit'],
    ['officer licence', ELENA, /^Guard License/],
    ['officer hours', ELENA, 'Edit timesheet'],
  ),
  ...list(
    '#nav-reports',
    ['reports'],
    ['report', /Marcus Reed.*Incident/i],
    ['report mail', /Marcus Reed.*Incident/i, 'Email Report'],
    ['report times', /Marcus Reed.*Incident/i, 'Correct Shift Times'],
    ['site report form', 'Site Report'],
    ['site report', 'Site Report', 'Generate Site Report'],
  ),
  ...list(
    '#nav-live',
    ['live operations'],
    ['live officer', /^Elena Torres/],
    ['officer chat', /^Elena Torres/, /Chat/],
  ),
  ...list('#nav-analytics', ['analytics']),
  ...list('#nav-incidents', ['incidents'], ['incident', /A panel of the north fence/]),
  ...list('#nav-agent', ['assistant']),
  ...list(
    '#nav-settings',
    ['settings'],
    ['own profile', 'My Profile'],
    ['report mails', 'Email Reports'],
    ['report mail form', 'Email Reports', 'Edit'],
    ['report mail history', 'Email Reports', 'Show History'],
    ['report mail deletion', 'Email Reports', 'Delete'],
    ['danger zone', 'Danger Zone'],
    ['audit log', 'Audit Log'],
    ['audit log entry', 'Audit Log', /^Logged In/i],
    ['sessions', 'Sessions'],
    ['session settings', 'Sessions', 'Session Settings'],
    ['sync failures', 'Sync Failures'],
  ),
  ...list('#nav-feedback', ['feedback']),
]

const OFFICER = [
  ...list('#nav-overview', ['officer home']),
  ...list('#nav-shifts', ['shift log']),
  ...list('#nav-guard-reports', ['own reports'], ['own report', /^(Bayline|Lakeside)/]),
  ...list('#nav-guard-profile', ['officer profile'], ['licence scanner', 'Update Guard Card']),
  ...list('#nav-guard-settings', ['officer settings'], ['account deletion', 'Delete']),
  // Last, for it has no menu to go on from.
  ...list('#nav-overview', ['patrol setup', /^Initiate/]),
]

const PATROL = list(
  '',
  ['patrol'],
  ['incident report', 'Report incident'],
  ['note', HOLD],
  ['camera', 'Photo'],
  ['scanner', 'Scan'],
  ['check-in', 'Check In'],
  ['patrol map', 'Open live map'],
  ['end of watch', 'End current shift'],
  ['timeline', 'Open timeline'],
)

const OPERATOR = [
  ...list(
    // The entry of the menu, or the console's own first one.
    '#nav-super-admin, [aria-label=Console] button:first-child',
    ['platform'],
    ['people', 'User Search'],
    ['platform log', 'Audit Logs'],
    ['test mails', 'Comms Test'],
    ['agencies', 'Organizations'],
    ['agency', 'Organizations', /Harborline/],
    ['agency suspension', 'Organizations', /Harborline/, 'Suspend'],
    ['tickets', 'Feedback & Support'],
    ['ticket', 'Feedback & Support', /^(Photo|Export|The|Can|Map|Scan)/],
    ['defect audits', 'Defect Audits'],
    ['defect audit form', 'Defect Audits', 'New Audit'],
  ),
]

/** Pages of their own, without the menu. */
const TESTER = [
  ...list('/simulation', ['shift simulation'], ['end of the simulation', 'End Shift']),
  ...list('/test-orchestrator', ['assistant test']),
]

const VISITOR = [
  ...list('/login', ['sign-in'], ['sign-up', 'Create Account'], ['forgotten password', 'Forgot Password?']),
  ...list('/terms', ['terms']),
  ...list('/privacy', ['privacy']),
]

/** Checking in takes a position: that of the officer on patrol. */
export const POSITION = { permissions: ['geolocation'], geolocation: { latitude: 37.8203, longitude: -122.2662 } }

/** Everybody who uses the app, with their address in the demo agency. */
export const PEOPLE: { who: string; email?: string; isOfficer?: boolean; screens: Screen[] }[] = [
  { who: 'administrator', email: 'admin@demo.test', screens: ADMINISTRATOR },
  { who: 'officer at home', email: 'officer@demo.test', isOfficer: true, screens: OFFICER },
  { who: 'officer on patrol', email: 'elena.torres@demo.test', isOfficer: true, screens: PATROL },
  { who: 'operator', email: 'operator@demo.test', screens: OPERATOR },
  { who: 'tester', email: 'admin@demo.test', screens: TESTER },
  { who: 'visitor', screens: VISITOR },
]

const MENU = 'aside nav button'
const HOLD_MS = 1500
const ROLES = ['button', 'tab', 'radio', 'link'] as const

export async function openScreen(page: Page, { start, presses }: Screen, byKeyboard = false): Promise<void> {
  await closeDialogs(page)
  if (start.startsWith('/')) await page.goto(start)
  // A screen opened anew shows its list again, not what was chosen there last.
  else for (const entry of start ? [MENU, start] : []) await pressEntry(page, entry)
  // The patrol's bar takes a tap that follows at once for a slip of the finger.
  if (!start) await page.waitForTimeout(300)
  for (const name of presses) {
    await settle(page)
    const found = ROLES.map((role) => page.getByRole(role, { name })).reduce((all, one) => all.or(one))
    const control = found.filter({ visible: true }).first()
    if (byKeyboard) await control.press('Enter')
    else await control.click({ delay: name === HOLD ? HOLD_MS : 0 })
    // The code of a patrol's tool arrives with its first use.
    if (!start) await page.getByRole('dialog').or(timeline(page)).first().waitFor()
  }
  await settle(page)
}

const timeline = (page: Page) => page.getByRole('region', { name: 'Timeline Log' })

/** Its entries need not be in sight for this. */
async function pressEntry(page: Page, selector: string): Promise<void> {
  await page
    .locator(selector)
    .first()
    .evaluate((entry: HTMLElement) => entry.click())
}

/** Waits until nothing loads or moves any more; what looks for a position may do so for ever. */
export async function settle(page: Page): Promise<void> {
  await page
    .waitForFunction(
      () => {
        const waiting = [...document.querySelectorAll('.skeleton, [role=status] .animate-spin')]
        const isMoving = document
          .getAnimations()
          .some(({ effect }) => effect?.getComputedTiming().iterations !== Number.POSITIVE_INFINITY)
        return !isMoving && !waiting.some((element) => element.checkVisibility())
      },
      undefined,
      { timeout: 4000 },
    )
    .catch(() => {})
}

/** A dialog above another one closes first; the patrol's timeline lies under them all. */
async function closeDialogs(page: Page): Promise<void> {
  const dialog = page.getByRole('dialog').filter({ visible: true })
  for (let open = await dialog.count(); open > 0; open--) {
    await page.keyboard.press('Escape')
    await settle(page)
  }
  if (await timeline(page).isVisible()) await timeline(page).getByRole('button', { name: 'Close timeline' }).click()
}
