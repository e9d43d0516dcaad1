import { type TourStep, TourStepBody } from './tourStep'

const WELCOME: TourStep = {
  target: 'body',
  placement: 'center',
  content: (
    <TourStepBody label="Quick Tour" title="Welcome to Tarvoxen Quarn">
      Let's walk through your command center. This 60-second tour covers the core surfaces you'll use to manage your
      security operations.
    </TourStepBody>
  ),
}

export const ADMIN_TOUR_STEPS: TourStep[] = [
  WELCOME,
  describe(
    '#nav-command',
    'right',
    'HQ',
    'Your operational nerve center. View active patrols, site status, and real-time guard positions from a single overview.',
  ),
  describe(
    '#nav-personnel',
    'right',
    'Guards',
    'Add guards, manage role assignments, and track credential status. Invite officers directly from here.',
  ),
  describe(
    '#nav-sites',
    'right',
    'Deployments',
    'Configure client sites, set up QR/NFC checkpoints, define geofence boundaries, and manage post orders before sending officers into the field.',
  ),
  describe(
    '#nav-reports',
    'right',
    'Intel',
    'Access AI-generated shift reports, incident logs, and verification confidence scores. Export or share reports with clients directly.',
  ),
  describe(
    '#btn-enter-patrol',
    'right',
    'Field View',
    'Switch into patrol mode to see exactly what your officers see in the field. Use this during training or to test site configurations. Clients and payroll are told of what you record there.',
  ),
]

export const ADMIN_TOUR_STEPS_MOBILE: TourStep[] = [
  WELCOME,
  describe(
    '#admin-mobile-menu-button',
    'bottom',
    'Command Menu',
    'Open the full command menu at any time to reach guard management, deployments and the AI tools.',
  ),
  describe(
    '#admin-mobile-nav-command',
    'top',
    'Home',
    'This brings you back to the live command center with active patrols, scans, incidents, and officer status.',
  ),
  describe(
    '#admin-mobile-nav-reports',
    'top',
    'Reports',
    'Review shift reports, incidents, and exported client-facing summaries from here.',
  ),
  describe(
    '#admin-mobile-nav-settings',
    'top',
    'More',
    'On mobile, your organization settings and the replay controls are found under More.',
  ),
]

function describe(target: string, placement: TourStep['placement'], title: string, text: string): TourStep {
  return { target, placement, content: <TourStepBody title={title}>{text}</TourStepBody> }
}
