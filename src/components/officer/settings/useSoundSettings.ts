import { useEffect, useRef, useState } from 'react'
import { createLogger } from '../../../config/logger'
import { useOwnSettings } from '../../../controllers/useOwnSettings'
import {
  getAudioPrefs,
  getHapticsEnabled,
  setAudioPrefs,
  setHapticsEnabled,
  vibrateLight,
} from '../../../services/haptics'
import type { User, UserSettings } from '../../../types/user'

const logger = createLogger('NotificationSoundSettings')

const COPY_AFTER_MS = 800

interface SoundSettings {
  /** 0 to 100. */
  volume: number
  isMuted: boolean
  isVibrationOn: boolean
}

/** Sound and vibration of this device, which the profile carries to the next one. */
export function useSoundSettings(user: User) {
  const saveSettings = useOwnSettings(user)
  const [sound, setSound] = useState(() => readSoundSettings(user.settings))
  const [isSyncing, setIsSyncing] = useState(false)
  // Not cleared when the panel closes: the last change is still copied.
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)

  // The profile's choice holds on this device from the first look at it.
  // biome-ignore lint/correctness/useExhaustiveDependencies: later changes apply themselves.
  useEffect(() => applyToDevice(sound), [])

  async function copyToProfile({ volume, isMuted, isVibrationOn }: SoundSettings) {
    setIsSyncing(true)
    try {
      await saveSettings({ audioVolume: volume / 100, audioMuted: isMuted, hapticsEnabled: isVibrationOn })
    } catch (error) {
      logger.warn('The sound settings stay on this device alone', error)
    }
    setIsSyncing(false)
  }

  return {
    ...sound,
    isSyncing,
    change(changes: Partial<SoundSettings>) {
      const next = { ...sound, ...changes }
      setSound(next)
      applyToDevice(next)
      if (changes.isVibrationOn) vibrateLight()
      clearTimeout(timer.current)
      timer.current = setTimeout(() => void copyToProfile(next), COPY_AFTER_MS)
    },
  }
}

function readSoundSettings({ audioVolume, audioMuted, hapticsEnabled }: UserSettings = {}): SoundSettings {
  const device = getAudioPrefs()
  const volume = typeof audioVolume === 'number' ? Math.min(1, Math.max(0, audioVolume)) : device.volume
  return {
    volume: Math.round(volume * 100),
    isMuted: typeof audioMuted === 'boolean' ? audioMuted : device.muted,
    isVibrationOn: typeof hapticsEnabled === 'boolean' ? hapticsEnabled : getHapticsEnabled(),
  }
}

function applyToDevice({ volume, isMuted, isVibrationOn }: SoundSettings): void {
  setAudioPrefs({ volume: volume / 100, muted: isMuted })
  setHapticsEnabled(isVibrationOn)
}
