import { Building2 } from 'lucide-react'

/** An agency's picture, or a building while it has none. */
export function OrganizationLogo({ src, className = 'size-9' }: { src: string | null; className?: string }) {
  return (
    <span className={`grid shrink-0 place-items-center overflow-hidden rounded-lg border bg-muted ${className}`}>
      {src ? (
        <img src={src} alt="" referrerPolicy="no-referrer" className="size-full object-cover" />
      ) : (
        <Building2 className="size-1/2 text-muted-foreground" />
      )}
    </span>
  )
}
