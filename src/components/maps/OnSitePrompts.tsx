import { Building2, Laptop, X } from 'lucide-react'
import { type ReactNode, useEffect, useId, useState } from 'react'
import { usePageVisibility } from '../../controllers/usePageVisibility'
import type { PatrolLocationCheck } from '../../types/gps'
import { needsComputerConfirmation, type OnSiteConfirmation } from '../../utils/patrolLocation'
import { Button, IconButton } from '../ui/Button'
import type { Icon } from '../ui/icon'

const INDOOR_DELAY_MS = 5000
const COMPUTER_DELAY_MS = 2000

interface OnSitePromptsProps {
  siteName: string
  check: PatrolLocationCheck
  onConfirm: (by: OnSiteConfirmation) => void
}

/** Where GPS cannot be good enough, the officer may confirm being on site. */
export function OnSitePrompts({ siteName, check, onConfirm }: OnSitePromptsProps) {
  const { accuracy, needsIndoorOverride, isConfirmedByHand } = check
  const isAtComputer = needsComputerConfirmation(check)
  const computer = usePrompt(isAtComputer, COMPUTER_DELAY_MS)
  // One question at a time, and none after a confirmation.
  const indoor = usePrompt(needsIndoorOverride && !isAtComputer && !isConfirmedByHand, INDOOR_DELAY_MS)

  if (computer.isShown) {
    const range = accuracy === null ? 'approximate' : `±${(accuracy / 1000).toFixed(1)}km`
    return (
      <OnSitePrompt
        icon={Laptop}
        title="Using a Computer?"
        siteName={siteName}
        limitation="Your device doesn't have GPS (using IP geolocation)"
        onConfirm={() => onConfirm('computer')}
        onClose={computer.hide}
      >
        Your device is using IP-based location ({range}). Laptops and desktops don't have GPS hardware, so location
        accuracy is limited.
      </OnSitePrompt>
    )
  }
  if (!indoor.isShown) return null
  return (
    <OnSitePrompt
      icon={Building2}
      title="Indoor Location?"
      siteName={siteName}
      limitation="GPS accuracy is limited due to indoor conditions"
      onConfirm={() => onConfirm('indoor')}
      onClose={indoor.hide}
    >
      GPS signal is weak ({accuracy === null ? 'low accuracy' : `±${Math.round(accuracy)}m`}). If you're inside a
      building, you can confirm your location manually.
    </OnSitePrompt>
  )
}

/** Shown after the delay, and again after it when closed while it is still wanted. */
function usePrompt(isWanted: boolean, delayMs: number) {
  const [isOpen, setIsOpen] = useState(false)
  const isPageVisible = usePageVisibility()
  const isPending = isWanted && !isOpen && isPageVisible
  useEffect(() => {
    if (!isPending) return
    const timer = setTimeout(() => setIsOpen(true), delayMs)
    return () => clearTimeout(timer)
  }, [isPending, delayMs])
  return { isShown: isOpen && isWanted, hide: () => setIsOpen(false) }
}

interface OnSitePromptProps {
  icon: Icon
  title: string
  siteName: string
  limitation: string
  children: ReactNode
  onConfirm: () => void
  onClose: () => void
}

function OnSitePrompt({
  icon: TitleIcon,
  title,
  siteName,
  limitation,
  children,
  onConfirm,
  onClose,
}: OnSitePromptProps) {
  const titleId = useId()
  return (
    <section
      aria-labelledby={titleId}
      aria-live="polite"
      // On phones the map may be too low for it.
      className="absolute inset-x-3 bottom-9 mx-auto flex max-h-[calc(100%-3rem)] max-w-md max-md:fixed max-md:top-[calc(4.75rem+var(--spacing-safe-top))] max-md:bottom-auto max-md:z-drawer max-md:max-h-[60dvh] animate-rise-in flex-col rounded-2xl border border-warning/40 bg-raised text-sm shadow-raised"
    >
      <header className="flex items-center gap-3 pt-2 pr-2 pl-4">
        <TitleIcon className="size-5 shrink-0 text-warning" />
        <h3 id={titleId} className="flex-1 text-base font-semibold">
          {title}
        </h3>
        <IconButton icon={X} label="Close" onClick={onClose} />
      </header>
      <div className="min-h-0 overflow-y-auto px-4 pb-3">
        <p>{children}</p>
        <p className="mt-3 text-muted-foreground">By confirming, you acknowledge:</p>
        <ul className="mt-1 list-disc pl-5 text-muted-foreground">
          <li>
            You are physically present at <strong className="text-foreground">{siteName}</strong>
          </li>
          <li>{limitation}</li>
          <li>This override will be logged for audit purposes</li>
        </ul>
      </div>
      <footer className="flex flex-col border-t p-3">
        <Button variant="primary" onClick={onConfirm}>
          Confirm I'm On-Site
        </Button>
      </footer>
    </section>
  )
}
