import { Camera, type LucideIcon, Mic, ShieldCheck } from 'lucide-react'
import { LOGO_PATH } from '../../../config/constants'
import { createLogger } from '../../../config/logger'
import type { UpdateUser, User } from '../../../types/user'
import { Button } from '../../ui/Button'
import { Logo } from '../../ui/Logo'
import type { MotionVariants } from '../../ui/MotionDiv'
import { MotionDiv } from '../../ui/MotionDiv'

const logger = createLogger('GuardWelcomeScreen')

const FEATURES: { icon: LucideIcon; label: string }[] = [
  { icon: ShieldCheck, label: 'Protected Check-ins' },
  { icon: Mic, label: 'Voice-Powered Logging' },
  { icon: Camera, label: 'Visual Evidence Capture' },
]

const CARD: MotionVariants = {
  hidden: { opacity: 0, scale: 0.9, y: 20 },
  shown: {
    opacity: 1,
    scale: 1,
    y: 0,
    transition: { type: 'spring', stiffness: 300, damping: 25, delay: 0.1, delayChildren: 0.3, staggerChildren: 0.12 },
  },
}
const ITEM: MotionVariants = {
  hidden: { opacity: 0, y: 16 },
  shown: { opacity: 1, y: 0, transition: { duration: 0.4 } },
}

interface GuardWelcomeScreenProps {
  user: User
  onUpdateUser: UpdateUser
  /** Closes this screen and opens the guard-card wizard. */
  onBeginSetup: () => void
}

/** Greets a new officer over the whole home, which takes no input meanwhile. The setup is the only way on. */
export function GuardWelcomeScreen({ user, onUpdateUser, onBeginSetup }: GuardWelcomeScreenProps) {
  function begin() {
    const onboardingStatus = { ...user.onboardingStatus, guardWelcomeSeen: true }
    onUpdateUser({ ...user, onboardingStatus }, user).catch((error) =>
      logger.error('Failed to save welcome screen status:', error),
    )
    onBeginSetup()
  }

  return (
    <MotionDiv
      role="dialog"
      aria-modal
      aria-labelledby="welcome-title"
      initial={{ opacity: 0 }}
      animate={{ opacity: 1, transition: { duration: 0.3 } }}
      exit={{ opacity: 0, transition: { duration: 0.3 } }}
      className="fixed inset-0 z-modal flex overflow-y-auto bg-night/70 p-screen backdrop-blur-sm"
    >
      <MotionDiv
        variants={CARD}
        initial="hidden"
        animate="shown"
        className="m-auto flex w-full max-w-md flex-col items-center gap-5 rounded-2xl border bg-raised p-6 text-center shadow-raised sm:p-8"
      >
        <MotionDiv variants={ITEM}>
          <Logo imageUrl={LOGO_PATH} className="size-16" />
        </MotionDiv>
        <MotionDiv variants={ITEM}>
          <h2 id="welcome-title" className="text-2xl font-bold tracking-tight wrap-anywhere">
            Welcome, {user.name?.split(' ')[0] || 'Officer'}
          </h2>
          <p className="mt-1 text-muted-foreground">Your AI-powered patrol assistant is ready.</p>
        </MotionDiv>
        <ul className="flex w-full flex-col gap-2">
          {FEATURES.map(({ icon: FeatureIcon, label }) => (
            <li key={label}>
              <MotionDiv
                variants={ITEM}
                className="flex items-center gap-3 rounded-xl border bg-card px-4 py-3 text-left text-sm font-semibold"
              >
                <FeatureIcon className="size-5 shrink-0 text-primary" />
                {label}
              </MotionDiv>
            </li>
          ))}
        </ul>
        <MotionDiv variants={ITEM} className="w-full">
          <Button variant="primary" size="lg" autoFocus onClick={begin} className="w-full">
            Begin Setup
          </Button>
        </MotionDiv>
        <p className="text-sm text-muted-foreground">Tarvoxen Quarn · Secure Operations</p>
      </MotionDiv>
    </MotionDiv>
  )
}
