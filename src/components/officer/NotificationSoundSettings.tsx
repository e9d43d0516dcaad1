import {
  Bell,
  CircleCheck,
  CircleX,
  LoaderCircle,
  type LucideIcon,
  Siren,
  TriangleAlert,
  Volume1,
  Volume2,
  VolumeX,
} from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import {
  isVibrationSupported,
  playAttentionTone,
  playCriticalAlert,
  playErrorTone,
  playRoutinePulse,
  playSuccessChime,
  vibrateLight,
} from '../../services/haptics'
import type { User } from '../../types/user'
import { classNames } from '../../utils/classNames'
import { SettingsRow } from '../ui/SettingsParts'
import { Slider } from '../ui/Slider'
import { Toggle } from '../ui/Toggle'
import { useSoundSettings } from './settings/useSoundSettings'

interface TonePreview {
  id: string
  label: string
  description: string
  icon: LucideIcon
  color: string
  play: () => void
}

const TONE_PREVIEWS: TonePreview[] = [
  {
    id: 'reminder',
    label: 'Routine Pulse',
    description: 'Station check reminder',
    icon: Bell,
    color: 'text-primary',
    play: playRoutinePulse,
  },
  {
    id: 'urgent',
    label: 'Attention Tone',
    description: 'Overdue task alert',
    icon: TriangleAlert,
    color: 'text-warning',
    play: playAttentionTone,
  },
  {
    id: 'critical',
    label: 'Critical Alert',
    description: 'Missed / escalated event',
    icon: Siren,
    color: 'text-destructive',
    play: playCriticalAlert,
  },
  {
    id: 'success',
    label: 'Success Chime',
    description: 'Check completed',
    icon: CircleCheck,
    color: 'text-success',
    play: playSuccessChime,
  },
  {
    id: 'error',
    label: 'Error Tone',
    description: 'Failed action / invalid scan',
    icon: CircleX,
    color: 'text-orange',
    play: playErrorTone,
  },
]
const PLAYING_MS = 250

/** How loud the app alerts on this device, and whether it vibrates. */
export function NotificationSoundSettings({ user }: { user: User }) {
  const { volume, isMuted, isVibrationOn, isSyncing, change } = useSoundSettings(user)
  const { playingId, play } = useTonePreview(isMuted)
  return (
    <section>
      <header className="mb-2 flex items-center justify-between">
        <h2 className="text-label text-primary uppercase">Audio &amp; Haptics</h2>
        {isSyncing && (
          <span role="status" className="flex items-center gap-1.5 text-xs text-muted-foreground">
            <LoaderCircle className="size-3.5 animate-spin" />
            Syncing
          </span>
        )}
      </header>
      <div className="divide-y rounded-xl border bg-card">
        <div className="pb-2">
          <SettingsRow
            title="Alert Volume"
            description={isMuted ? 'All sounds muted' : `${volume}% — affects all in-app tones`}
          />
          <Slider
            label="Alert volume"
            icon={isMuted || volume === 0 ? VolumeX : volume < 50 ? Volume1 : Volume2}
            value={volume}
            onChange={(value) => change({ volume: value })}
            disabled={isMuted}
            className="px-4 sm:px-5"
          />
        </div>
        <SettingsRow title="Mute All Sounds" description="Silence all in-app audio alerts">
          <Toggle ariaLabel="Mute all sounds" checked={isMuted} onChange={(isOn) => change({ isMuted: isOn })} />
        </SettingsRow>
        {isVibrationSupported() && (
          <SettingsRow title="Haptic Feedback" description="Vibration patterns for alerts">
            <Toggle
              ariaLabel="Haptic feedback"
              checked={isVibrationOn}
              onChange={(isOn) => change({ isVibrationOn: isOn })}
            />
          </SettingsRow>
        )}
        <div className="px-4 py-4 sm:px-5">
          <h3 className="text-sm font-semibold">Preview Tones</h3>
          <div className="mt-3 grid gap-2 sm:grid-cols-2">
            {TONE_PREVIEWS.map((config) => (
              <TonePreviewCard
                key={config.id}
                config={config}
                isPlaying={config.id === playingId}
                onPlay={() => play(config)}
                isMuted={isMuted}
              />
            ))}
          </div>
          {isMuted && <p className="mt-3 text-sm text-muted-foreground">Unmute to preview tones</p>}
        </div>
      </div>
    </section>
  )
}

function useTonePreview(isMuted: boolean) {
  const [playingId, setPlayingId] = useState<string | null>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])
  return {
    playingId,
    play({ id, play }: TonePreview) {
      if (playingId || isMuted) return
      setPlayingId(id)
      vibrateLight()
      play()
      timer.current = setTimeout(() => setPlayingId(null), PLAYING_MS)
    },
  }
}

interface TonePreviewCardProps {
  config: TonePreview
  isPlaying: boolean
  onPlay: () => void
  isMuted: boolean
}

function TonePreviewCard({ config, isPlaying, onPlay, isMuted }: TonePreviewCardProps) {
  const { label, description, icon: ToneIcon, color } = config
  const ShownIcon = isPlaying ? LoaderCircle : ToneIcon
  return (
    <button
      type="button"
      disabled={isMuted}
      onClick={onPlay}
      className="flex min-h-14 items-center gap-3 rounded-xl border px-3 py-2 text-left transition-colors not-disabled:hover:bg-muted/50 disabled:opacity-50"
    >
      <ShownIcon className={classNames('size-5 shrink-0', color, isPlaying && 'animate-spin')} />
      <span className="min-w-0 flex-1 text-sm">
        <span className="block font-semibold">{label}</span>
        <span className="block truncate text-muted-foreground">{description}</span>
      </span>
      <span className="text-label text-muted-foreground">{isPlaying ? 'PLAYING' : 'TAP'}</span>
    </button>
  )
}
