import './splashScreen.css'
import { type AnimationEvent, useEffect, useEffectEvent, useRef, useState } from 'react'
import { LOGO_PATH } from '../../config/constants'
import { Logo } from './Logo'

interface SplashScreenProps {
  /** Called once, at the end of the fade; the caller then removes the splash. */
  onComplete: () => void
  duration?: number
}

const HOLD_AFTER_MS = 400
const FADE_BEFORE_END_MS = 600

export function SplashScreen({ onComplete, duration = 2800 }: SplashScreenProps) {
  const [phase, setPhase] = useState<'enter' | 'hold' | 'exit'>('enter')
  const isComplete = useRef(false)

  function completeOnce() {
    if (isComplete.current) return
    isComplete.current = true
    onComplete()
  }
  const completeAtLatest = useEffectEvent(completeOnce)

  useEffect(() => {
    const timers = [
      setTimeout(() => setPhase('hold'), HOLD_AFTER_MS),
      setTimeout(() => setPhase('exit'), duration - FADE_BEFORE_END_MS),
      // Should the fade not have ended by itself.
      setTimeout(() => completeAtLatest(), duration),
    ]
    return () => timers.forEach(clearTimeout)
  }, [duration])

  function endWithOwnFade(event: AnimationEvent) {
    if (event.target === event.currentTarget) completeOnce()
  }

  return (
    <div data-phase={phase} onAnimationEnd={endWithOwnFade} className="splash dark">
      <div className="splash-ripple" />
      <div className="splash-ripple splash-ripple-late" />
      <div className="relative">
        <div className="splash-glow" />
        <Logo imageUrl={LOGO_PATH} className="splash-logo size-32 sm:size-40" />
      </div>
      <p className="splash-name text-2xl font-bold tracking-[0.2em] uppercase sm:text-3xl">Tarvoxen Quarn</p>
      <p className="splash-tagline text-sm">Secure Operations Platform</p>
      <div className="splash-track w-32 sm:w-40">
        <div className="splash-bar" style={{ animationDuration: `${duration / 1000}s` }} />
      </div>
    </div>
  )
}
