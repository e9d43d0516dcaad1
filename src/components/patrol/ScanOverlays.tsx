import { CircleCheck, ScanLine, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'

export function ScanVerifyingOverlay() {
  return (
    <Overlay
      icon={<ScanLine className="size-8 animate-pulse text-primary" />}
      title="Verifying"
      text="Authenticating Scan"
    >
      <span className="mt-4 block h-1 overflow-hidden rounded-full bg-muted">
        <span className="block h-full w-1/3 animate-sweep rounded-full bg-primary" />
      </span>
    </Overlay>
  )
}

export function ScanVerifiedOverlay({ name, doubt }: { name: string | null; doubt?: string }) {
  if (!doubt) return <Overlay icon={<CircleCheck className="size-8 text-success" />} title="Verified" text={name} />
  return (
    <Overlay icon={<TriangleAlert className="size-8 text-warning" />} title="Recorded, not verified" text={name}>
      <p className="text-sm text-warning first-letter:uppercase">{doubt}</p>
    </Overlay>
  )
}

interface OverlayProps {
  icon: ReactNode
  title: string
  text: ReactNode
  children?: ReactNode
}

/** Lets touches through: the officer goes on working. */
function Overlay({ icon, title, text, children }: OverlayProps) {
  return (
    <div role="status" className="pointer-events-none fixed inset-0 z-modal grid place-items-center p-6">
      <div className="w-full max-w-64 animate-zoom-in rounded-2xl border bg-raised p-6 text-center shadow-raised">
        <span className="mb-3 grid place-items-center">{icon}</span>
        <p className="text-lg font-semibold">{title}</p>
        <p className="text-sm wrap-anywhere text-muted-foreground">{text}</p>
        {children}
      </div>
    </div>
  )
}
