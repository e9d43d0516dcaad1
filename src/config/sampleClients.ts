import type { Client } from '../types/client'

/** What the client list shows when the app runs without a backend. */
export const MOCK_CLIENTS: Client[] = [
  {
    id: 'CL-001',
    name: 'Halvorsen Precision Works',
    industry: 'Manufacturing',
    contactName: 'Ingrid Halvorsen',
    contactEmail: 'facilities@halvorsen.example',
    contactPhone: '+1 (555) 201-4410',
    address: '4100 Foundry Road, Oakland, CA 94601',
  },
  {
    id: 'CL-002',
    name: 'Meridian Property Group',
    industry: 'Real Estate',
    contactName: 'Marcus Oyelaran',
    contactEmail: 'security@meridianproperty.example',
    contactPhone: '+1 (555) 318-7726',
    address: '88 Harbor Street, San Francisco, CA 94105',
  },
  {
    id: 'CL-003',
    name: 'Bluewater Freight',
    industry: 'Logistics',
    contactName: 'Dana Whitlock',
    contactEmail: 'operations@bluewaterfreight.example',
    contactPhone: '+1 (555) 442-0193',
    address: '1720 Terminal Way, Richmond, CA 94804',
  },
  {
    id: 'CL-004',
    name: 'St. Brigid Medical Center',
    industry: 'Healthcare',
    contactName: 'Dr. Alan Petrescu',
    contactEmail: 'safety@stbrigid.example',
    contactPhone: '+1 (555) 606-5582',
    address: '950 Elm Avenue, Berkeley, CA 94704',
  },
]
