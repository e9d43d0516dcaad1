import { useEffect, useMemo } from 'react'
import { createLogger } from '../../config/logger'

const logger = createLogger('AdminDashboard')

const GAIN = 0.1
const LOW_HZ = 440
const HIGH_HZ = 880
const DURATION_S = 2

/** The siren of a call for help: one rise and fall each time it is played. */
export function useEmergencyAudio(): { playSiren: () => void; stopSiren: () => void } {
  const siren = useMemo(createSiren, [])
  useEffect(() => siren.stopSiren, [siren])
  return siren
}

function createSiren() {
  let context: AudioContext | null = null

  function stopSiren() {
    // Where the page may not sound yet, the context waits: closed, it will not howl at the person's next click.
    if (context?.state !== 'closed') void context?.close()
    context = null
  }

  function playSiren() {
    stopSiren()
    try {
      context = new AudioContext()
      const start = context.currentTime
      const gain = context.createGain()
      gain.gain.value = GAIN
      const tone = context.createOscillator()
      tone.type = 'triangle'
      tone.frequency.setValueAtTime(LOW_HZ, start)
      tone.frequency.exponentialRampToValueAtTime(HIGH_HZ, start + 0.5)
      tone.frequency.exponentialRampToValueAtTime(LOW_HZ, start + 1)
      tone.connect(gain).connect(context.destination)
      const own = context
      tone.onended = () => own === context && stopSiren()
      tone.start(start)
      tone.stop(start + DURATION_S)
    } catch (error) {
      logger.warn('The siren cannot sound:', error)
    }
  }

  return { playSiren, stopSiren }
}
