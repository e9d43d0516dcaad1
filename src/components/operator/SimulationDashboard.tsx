import { FlaskConical } from 'lucide-react'
import { EmptyState } from '../ui/EmptyState'

export function SimulationDashboard() {
  return (
    <main className="grid min-h-dvh place-items-center">
      <EmptyState icon={FlaskConical} title="Simulation" description="The simulated patrol will appear here." />
    </main>
  )
}
