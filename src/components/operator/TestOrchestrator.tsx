import { FlaskConical } from 'lucide-react'
import { EmptyState } from '../ui/EmptyState'

export function TestOrchestrator() {
  return (
    <main className="grid min-h-dvh place-items-center">
      <EmptyState icon={FlaskConical} title="Test Orchestrator" description="The system checks will appear here." />
    </main>
  )
}

// biome-ignore lint/style/noDefaultExport: the route table loads it as such.
export default TestOrchestrator
