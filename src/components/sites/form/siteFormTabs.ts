export type SiteFormTab = 'GENERAL' | 'PROTOCOLS' | 'CHECKPOINTS'

export const SITE_FORM_TABS: { id: SiteFormTab; label: string; wizardLabel: string; description: string }[] = [
  {
    id: 'GENERAL',
    label: 'General',
    wizardLabel: 'Basics',
    description: 'Name the site, assign the client, and verify the primary contact details.',
  },
  {
    id: 'PROTOCOLS',
    label: 'Protocols',
    wizardLabel: 'Protocols',
    description: 'Confirm patrol requirements, geofence rules, and standing orders.',
  },
  {
    id: 'CHECKPOINTS',
    label: 'Checkpoints',
    wizardLabel: 'Checkpoints',
    description: 'Add checkpoints now or finish the site and return later to map the route.',
  },
]
