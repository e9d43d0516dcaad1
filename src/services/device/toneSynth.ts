/** Plays short synthetic tones: no sound files to load, and they sound without a network. */

import { wait } from '../../utils/wait'

export interface Voice {
  /** Hz. With `glideTo` the pitch slides, without it the voice holds its loudness for a while. */
  frequency: number
  glideTo?: number
  waveform?: OscillatorType
  /** Seconds from the tone's start. */
  startS: number
  durationS: number
  attackS?: number
  /** Loudness from 0 to 1, straight to the speaker and into the reverb. */
  direct?: number
  wet?: number
}

export interface Tone {
  voices: Voice[]
  reverb?: { level: number; lengthS: number }
}

const GLIDE_ATTACK_S = 0.015
const NOTE_ATTACK_S = 0.012
/** The share of a note in which it fades. */
const NOTE_RELEASE = 0.55
/** An exponential fade cannot end at zero. */
const SILENCE = 0.0001

const UNLOCK_TIMEOUT_MS = 500

let sharedContext: AudioContext | null = null

export async function playTone({ voices, reverb }: Tone, volume: number): Promise<void> {
  const context = await getRunningContext()
  if (!context) return
  const master = context.createGain()
  master.gain.value = volume
  master.connect(context.destination)
  const room = reverb && createReverb(context, reverb)
  for (const voice of voices) {
    if (voice.direct) playVoice(context, voice, voice.direct, master)
    if (voice.wet && room) playVoice(context, voice, voice.wet, room)
  }
}

/**
 * Null where the page may not sound yet, as before the person's first tap. What is scheduled then would wait, and
 * all missed alerts would sound at once later.
 */
export async function getRunningContext(): Promise<AudioContext | null> {
  if (typeof AudioContext === 'undefined') return null
  const context = getSharedContext()
  if (context.state !== 'running') await Promise.race([context.resume(), wait(UNLOCK_TIMEOUT_MS)])
  return context.state === 'running' ? context : null
}

/** The one of all sounds: Safari lets each sound by itself only once a touch has started it. */
export function getSharedContext(): AudioContext {
  if (!sharedContext || sharedContext.state === 'closed') sharedContext = new AudioContext()
  return sharedContext
}

function createReverb(context: AudioContext, { level, lengthS }: { level: number; lengthS: number }): AudioNode {
  const length = Math.floor(context.sampleRate * lengthS)
  const echo = context.createBuffer(2, length, context.sampleRate)
  for (const channel of [0, 1]) {
    const samples = echo.getChannelData(channel)
    for (let i = 0; i < length; i++) samples[i] = (Math.random() * 2 - 1) * (1 - i / length) ** 2.8
  }
  const convolver = context.createConvolver()
  convolver.buffer = echo
  const gain = context.createGain()
  gain.gain.value = level
  convolver.connect(gain).connect(context.destination)
  return convolver
}

function playVoice(context: AudioContext, voice: Voice, peak: number, output: AudioNode): void {
  const { frequency, glideTo, waveform = 'sine', startS, durationS } = voice
  const { attackS = glideTo ? GLIDE_ATTACK_S : NOTE_ATTACK_S } = voice
  const start = context.currentTime + startS
  const end = start + durationS

  const oscillator = context.createOscillator()
  oscillator.type = waveform
  oscillator.frequency.setValueAtTime(frequency, start)
  if (glideTo) oscillator.frequency.exponentialRampToValueAtTime(glideTo, end)

  const envelope = context.createGain()
  envelope.gain.setValueAtTime(0, start)
  envelope.gain.linearRampToValueAtTime(peak, start + attackS)
  if (!glideTo) envelope.gain.setValueAtTime(peak, start + durationS * (1 - NOTE_RELEASE))
  envelope.gain.exponentialRampToValueAtTime(SILENCE, end)
  envelope.gain.setValueAtTime(0, end + 0.01)

  oscillator.connect(envelope).connect(output)
  oscillator.start(start)
  oscillator.stop(end + 0.02)
}
