import { Smartphone, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { isAndroidDevice } from '../../../utils/deviceDetection'
import { Button, IconButton } from '../../ui/Button'
import { BUTTON_LOOKS, BUTTON_SIZES } from '../../ui/buttonLooks'

interface WelcomeCardProps {
  onUpload: () => void
  onShowProfile: () => void
  onDismiss: () => void
}

export function WelcomeCard({ onUpload, onShowProfile, onDismiss }: WelcomeCardProps) {
  return (
    <Banner
      title="Welcome to Tarvoxen Quarn!"
      text="Complete your profile to get started on patrol."
      onDismiss={onDismiss}
    >
      <Button variant="outline" onClick={onUpload}>
        Upload Guard Card
      </Button>
      <Button variant="ghost" onClick={onShowProfile}>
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
}

function Banner({ title, text, onDismiss, children }: BannerProps) {
  return (
    <section className="flex animate-fade-in items-start gap-3 rounded-xl border border-primary/30 bg-primary/5 py-3 pr-2 pl-4">
      <div className="min-w-0 flex-1">
        <h2 className="text-sm font-semibold">{title}</h2>
        <p className="text-sm text-pretty text-muted-foreground">{text}</p>
        <div className="mt-3 flex flex-wrap gap-2">{children}</div>
      </div>
      <IconButton icon={X} label="Dismiss" size="sm" onClick={onDismiss} />
    </section>
  )
}
