import type { Site } from '../../types/site'
import { CheckpointType } from '../../types/site'
import { type User, UserRole } from '../../types/user'

const PLACE = { lat: 37.7749, lng: -122.4194, timestamp: Date.now() }

export const SIMULATION_OFFICER: User = {
  id: 'SIM-USER-001',
  name: 'Simulated Officer',
  email: 'simulated.officer@example.com',
  role: UserRole.GUARD,
  avatar: '',
  phone: '',
  onboardingStatus: { guard: true },
  settings: { emailNotifications: true, dataRetention: true },
}

export const SIMULATION_SITE: Site = {
  id: 'SIM-SITE-001',
  name: 'Simulation Site',
  clientName: 'Sim Client',
  address: '123 Sim St',
  location: PLACE,
  checkpoints: [
    { id: 'CP-001', name: 'Main Entrance', type: CheckpointType.QR, requiredCadenceMin: 0.2, location: PLACE },
    {
      id: 'CP-002',
      name: 'Back Door',
      type: CheckpointType.NFC,
      requiredCadenceMin: 1,
      location: { ...PLACE, lat: PLACE.lat + 0.0001, lng: PLACE.lng - 0.0001 },
    },
  ],
  contactName: 'Sim Supervisor',
  contactPhone: '555-0101',
  instructions: 'Test everything.',
  patrolScanRequired: true,
  expectedPatrolDurationMin: 60,
  geofenceRadius: 100,
}

interface SimulationTools {
  log: (text: string) => void
  scan: (code: string) => void
  endShift: () => void
}

interface SimulationStep {
  name: string
  /** From the start of the run. */
  delayMs: number
  run: (tools: SimulationTools) => void
}

export const SIMULATION_SCRIPT: SimulationStep[] = [
  { name: 'Start Shift', delayMs: 0, run: ({ log }) => log('Shift Started. Monitoring for cadence...') },
  {
    name: 'Simulate Offline',
    delayMs: 3000,
    run({ log }) {
      log('Going Offline...')
      window.dispatchEvent(new Event('offline'))
    },
  },
  {
    name: 'Simulate Online',
    delayMs: 6000,
    run({ log }) {
      log('Back Online...')
      window.dispatchEvent(new Event('online'))
    },
  },
  { name: 'Bad GPS Signal', delayMs: 9000, run: ({ log }) => log('Simulating Bad GPS (Accuracy > 50m)...') },
  { name: 'Good GPS Signal', delayMs: 14_000, run: ({ log }) => log('Restoring Good GPS...') },
  {
    name: 'Bad Scan',
    delayMs: 17_000,
    run({ log, scan }) {
      log('Scanning Invalid QR...')
      scan('INVALID-QR-CODE')
    },
  },
  {
    name: 'Good Scan',
    delayMs: 20_000,
    run({ log, scan }) {
      log('Scanning Valid QR (Main Entrance)...')
      scan('CP-001')
    },
  },
  {
    name: 'Wait for Cadence Warning',
    delayMs: 25_000,
    run: ({ log }) =>
      log(
        'Waiting for cadence warning (should trigger soon for CP-001 if not scanned, but we just scanned it. CP-002 should trigger).',
      ),
  },
  {
    name: 'End Shift',
    delayMs: 35_000,
    run({ log, endShift }) {
      log('Ending Shift...')
      endShift()
    },
  },
]
