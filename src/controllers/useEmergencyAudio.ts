import { useEffect, useMemo, useState } from 'react'
import { MINUTE_MS } from '../config/constants'
import { createLogger } from '../config/logger'
import { getRunningContext, getSharedContext } from '../services/device/toneSynth'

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
    // Any touch lets the next siren sound.
    const unmute = () => {
      setIsMuted(false)
      getRunningContext().catch(() => {})
    }
    window.addEventListener('click', unmute)
    return () => window.removeEventListener('click', unmute)
  }, [])
  return { ...siren, isMuted }
}

function createSiren(onMuted: (isMuted: boolean) => void) {
  let sounding: AudioNode | null = null

  function stopSiren() {
    // Where the page may not sound yet, the tone waits: cut off, it will not howl at the person's next click.
    sounding?.disconnect()
    sounding = null
  }

  function play(volume: number) {
    stopSiren()
    try {
      const context = getSharedContext()
      if (context.state !== 'running') void context.resume()
      const start = context.currentTime
      const gain = context.createGain()
      gain.gain.value = volume
      const tone = context.createOscillator()
      tone.type = 'triangle'
      tone.frequency.setValueAtTime(LOW_HZ, start)
      tone.frequency.exponentialRampToValueAtTime(HIGH_HZ, start + 0.5)
      tone.frequency.exponentialRampToValueAtTime(LOW_HZ, start + 1)
      tone.connect(gain).connect(context.destination)
      sounding = gain
      tone.onended = () => gain === sounding && stopSiren()
      tone.start(start)
      tone.stop(start + DURATION_S)
      setTimeout(() => {
        if (gain !== sounding || context.state === 'running') return
        stopSiren()
        onMuted(true)
      }, START_MS)
    } catch (error) {
      logger.warn('The siren cannot sound:', error)
    }
  }

  const playSiren = () => play(GAIN)
  const testSound = () => sounding ?? play(0)
  return { playSiren, stopSiren, testSound }
}
