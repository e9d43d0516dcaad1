import { Smartphone, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { classNames } from '../../../utils/classNames'
import { isAndroidDevice } from '../../../utils/deviceDetection'
import { Button, IconButton } from '../../ui/Button'
import { BUTTON_LOOKS, BUTTON_SIZES } from '../../ui/buttonLooks'

interface WelcomeCardProps {
  /** What is missing then stands in the profile. */
  hasCard: boolean
  onUpload: () => void
  onShowProfile: () => void
  onDismiss: () => void
}

export function WelcomeCard({ hasCard, onUpload, onShowProfile, onDismiss }: WelcomeCardProps) {
  return (
    <Banner
      title="Welcome to Tarvoxen Quarn!"
      text="Complete your profile to get started on patrol."
      onDismiss={onDismiss}
    >
      {!hasCard && (
        <Button size="sm" variant="outline" onClick={onUpload}>
          Upload Guard Card
        </Button>
      )}
      <Button size="sm" variant={hasCard ? 'outline' : 'ghost'} onClick={onShowProfile}>
        View Profile
      </Button>
    </Banner>
  )
}

export function DownloadBanner({ onDismiss }: { onDismiss: () => void }) {
  return (
    <Banner
      title="Install the Android app"
      text="The web app stays available for reports and admin work. Android adds NFC scanning and push notifications for field use."
      onDismiss={onDismiss}
      // On a phone the way into a patrol comes first.
      className="max-lg:order-last"
    >
      <a href="/download" className={`${BUTTON_LOOKS.secondary} ${BUTTON_SIZES.sm}`}>
        <Smartphone className="size-4" />
        {isAndroidDevice() ? 'Download App' : 'View Download Options'}
      </a>
    </Banner>
  )
}

interface BannerProps {
  title: string
  text: string
  onDismiss: () => void
  /** Buttons. */
  children: ReactNode
  className?: string
}

function Banner({ title, text, onDismiss, children, className }: BannerProps) {
  return (
    <section
      className={classNames(
        'relative flex animate-fade-in flex-wrap items-center gap-x-4 gap-y-2 rounded-xl border border-primary/30 bg-primary/5 py-3 pr-12 pl-4',
        className,
      )}
    >
      <div className="min-w-[min(100%,14rem)] flex-1">
        <h2 className="text-sm font-semibold">{title}</h2>
        <p className="text-sm text-pretty text-muted-foreground">{text}</p>
      </div>
      <div className="flex flex-wrap gap-1 max-sm:-mr-8">{children}</div>
      <IconButton icon={X} label="Dismiss" size="sm" onClick={onDismiss} className="absolute top-1 right-1" />
    </section>
  )
}
