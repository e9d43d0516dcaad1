import { useEffect, useMemo, useState } from 'react'
import { MINUTE_MS } from '../config/constants'
import { createLogger } from '../config/logger'

const logger = createLogger('AdminDashboard')

const GAIN = 0.1
const LOW_HZ = 440
const HIGH_HZ = 880
const DURATION_S = 2
/** A browser that lets the page sound has begun by then. */
const START_MS = 300

/**
 * The siren of a call for help: one rise and fall each time it is played. After a reload browsers keep a page silent until
 * somebody touches it; `isMuted` says so, before the first call if nobody does for a minute.
 */
export function useEmergencyAudio() {
  const [isMuted, setIsMuted] = useState(false)
  const siren = useMemo(() => createSiren(setIsMuted), [])
  useEffect(() => {
    const timer = setTimeout(siren.testSound, MINUTE_MS)
    return () => {
      clearTimeout(timer)
      siren.stopSiren()
    }
  }, [siren])
  useEffect(() => {
    if (!isMuted) return
    // Any touch lets the next siren sound.
    const unmute = () => setIsMuted(false)
    window.addEventListener('click', unmute)
    return () => window.removeEventListener('click', unmute)
  }, [isMuted])
  return { ...siren, isMuted }
}

function createSiren(onMuted: (isMuted: boolean) => void) {
  let context: AudioContext | null = null

  function stopSiren() {
    // Where the page may not sound yet, the context waits: closed, it will not howl at the person's next click.
    if (context?.state !== 'closed') void context?.close()
    context = null
  }

  function play(volume: number) {
    stopSiren()
    try {
      context = new AudioContext()
      const start = context.currentTime
      const gain = context.createGain()
      gain.gain.value = volume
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
      setTimeout(() => {
        if (own !== context || own.state !== 'suspended') return
        stopSiren()
        onMuted(true)
      }, START_MS)
    } catch (error) {
      logger.warn('The siren cannot sound:', error)
    }
  }

  const playSiren = () => play(GAIN)
  const testSound = () => context ?? play(0)
  return { playSiren, stopSiren, testSound }
}
