import { QrCode } from 'lucide-react'
import { EmptyState } from '../ui/EmptyState'

export function ScanHandler() {
  return (
    <main className="grid min-h-dvh place-items-center">
      <EmptyState icon={QrCode} title="Checkpoint Scan" description="The scanned checkpoint will appear here." />
    </main>
  )
}
