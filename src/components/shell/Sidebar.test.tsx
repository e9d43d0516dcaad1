import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { ThemeProvider } from '../../providers/ThemeProvider'
import type { Site } from '../../types/site'
import { Sidebar, type SidebarProps } from './Sidebar'

afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

const SITE = { id: 's1', name: 'Harbour Logistics' } as Site
const OFFICER = ['Operations', 'Shift Log', 'Intel Archive', 'Credentials', 'Settings']
const COMMAND = ['HQ', 'Deployments', 'Guards', 'Intel', 'Incidents', 'AI Tarvoxen']
const run = () => {}

function sidebar({ role = 'ADMIN', ...more }: Partial<SidebarProps> & { role?: SidebarProps['user']['role'] }) {
  const user = { id: 'u1', name: 'Ana Ruiz', role }
  const shared = { user, activeTab: 'reports', setActiveTab: run, onLogout: run, isSuperAdmin: false }
  return <Sidebar {...shared} {...more} />
}

const open = (properties: Parameters<typeof sidebar>[0]) => render(sidebar(properties), { wrapper: ThemeProvider })

it.each<[string, Parameters<typeof open>[0], string, string[], string | null]>([
  ['an officer', { role: 'GUARD', onEnterPatrol: run, onEnterSuperAdmin: run }, 'OPS', OFFICER, null],
  [
    'an operator who came as an officer',
    { role: 'GUARD', isSuperAdmin: true, onEnterSuperAdmin: run },
    'OPS',
    [...OFFICER.slice(0, 3), 'Super Admin', ...OFFICER.slice(3)],
    null,
  ],
  ['an administrator', { onEnterPatrol: run }, 'COMMAND', [...COMMAND, 'Global Logic'], 'Initiate Deployment'],
  [
    'an administrator with a running patrol',
    { onEnterPatrol: run, activeSite: SITE, onResumePatrol: run, onOpenFeedback: run, onEnterSuperAdmin: run },
    'COMMAND',
    [...COMMAND, 'Global Logic', 'Feedback'],
    'Resume DutyHarbour Logistics',
  ],
  [
    'an operator inside the patrol screen',
    { role: 'SUPER_ADMIN', forceGuardMode: true, onEnterPatrol: run, isSuperAdmin: true, onEnterSuperAdmin: run },
    'PATROL',
    [...COMMAND, 'Super Admin', 'Global Logic'],
    null,
  ],
])('shows %s their places', (_, properties, mode, items, deployment) => {
  open(properties)
  expect(screen.getByText(mode)).toBeDefined()
  const navigation = screen.getByRole('navigation')
  expect([...navigation.querySelectorAll('button')].map((item) => item.textContent)).toEqual(items)
  expect(document.querySelector('[id^="btn-"]')?.textContent ?? null).toBe(deployment)
  expect([...document.querySelectorAll('[aria-current="page"]')].map(({ id }) => id)).toEqual([
    properties.role === 'GUARD' ? 'nav-guard-reports' : 'nav-reports',
  ])
})

it('selects or acts, and then closes the drawer', () => {
  const calls: unknown[] = []
  const note = (name: string) => (value?: unknown) => void calls.push(value ?? name)
  open({
    isMobileOpen: true,
    onMobileClose: note('close'),
    setActiveTab: note('tab'),
    onOpenFeedback: note('feedback'),
    onLogout: note('logout'),
  })
  for (const name of ['HQ', 'Feedback', 'Sever Link']) fireEvent.click(screen.getByRole('button', { name }))
  expect(calls).toEqual(['command', 'close', 'feedback', 'close', 'logout', 'close'])
})

it('names the organisation, or else the role', () => {
  open({ organization: { name: 'Nightwatch Ltd' } })
  expect(screen.getByText('Nightwatch Ltd')).toBeDefined()
  cleanup()
  open({ role: 'SUPER_ADMIN', organization: { name: '' } })
  expect(screen.getByText('Super Admin')).toBeDefined()
})

it('keeps the indicator beside its item when another one comes in above', async () => {
  vi.spyOn(HTMLElement.prototype, 'offsetHeight', 'get').mockReturnValue(44)
  vi.spyOn(HTMLElement.prototype, 'offsetTop', 'get').mockImplementation(function (this: HTMLElement) {
    return 44 * [...document.querySelectorAll('nav button')].indexOf(this)
  })
  const settings = { activeTab: 'settings', onEnterSuperAdmin: run }
  const expectIndicatorAt = (top: string) =>
    vi.waitFor(() => expect(screen.getByRole('navigation').innerHTML).toContain(`translate(0px, ${top})`))

  const { rerender } = render(sidebar(settings), { wrapper: ThemeProvider })
  await expectIndicatorAt('264px')
  rerender(sidebar({ ...settings, isSuperAdmin: true }))
  await expectIndicatorAt('308px')
})
