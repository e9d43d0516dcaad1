import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'

type Cue = Extract<keyof typeof import('./haptics'), `${'play' | 'vibrate'}${string}`>

/** An audio context that notes which nodes it made and what they were told. */
class RecordedContext {
  static last: RecordedContext | null = null
  static unlocks = true
  state = 'suspended'
  currentTime = 10
  sampleRate = 1000
  destination = new RecordedNode('speaker')
  nodes: RecordedNode[] = []

  constructor() {
    RecordedContext.last = this
  }
  resume = () => {
    if (!RecordedContext.unlocks) return new Promise<void>(() => {})
    this.state = 'running'
    return Promise.resolve()
  }
  createGain = () => this.add('gain')
  createConvolver = () => this.add('echo')
  createOscillator = () => this.add('oscillator')
  createBuffer = (channels: number, length: number) => {
    const samples = Array.from({ length: channels }, () => new Float32Array(length))
    return { samples, getChannelData: (channel: number) => samples[channel] }
  }
  private add(kind: string) {
    const node = new RecordedNode(kind)
    this.nodes.push(node)
    return node
  }
}

class RecordedParameter {
  value = 1
  steps: [value: number, atS: number][] = []
  private note = (value: number, time: number) => void this.steps.push([value, round(time - 10)])
  setValueAtTime = this.note
  linearRampToValueAtTime = this.note
  exponentialRampToValueAtTime = this.note
}

class RecordedNode {
  gain = new RecordedParameter()
  frequency = new RecordedParameter()
  type = ''
  buffer: { samples: Float32Array[] } | null = null
  output: RecordedNode | null = null
  startS = 0
  stopS = 0
  constructor(readonly kind: string) {}
  connect = (output: RecordedNode) => {
    this.output = output
    return output
  }
  start = (time: number) => (this.startS = round(time - 10))
  stop = (time: number) => (this.stopS = round(time - 10))
}

const round = (value: number) => Number(value.toFixed(4))
const recorded = () => RecordedContext.last?.nodes ?? []

/** "sine 440-660 Hz, 0-0.22 s, 0.07 echo" for each voice, as a musician would write it down. */
function listVoices(): string[] {
  return recorded()
    .filter(({ kind }) => kind === 'oscillator')
    .map(({ type, frequency, startS, stopS, output: envelope }) => {
      const pitch = frequency.steps.map(([hertz]) => hertz).join('-')
      const [, peak] = envelope?.gain.steps ?? []
      const way = envelope?.output?.kind === 'echo' ? 'echo' : 'direct'
      return `${type} ${pitch} Hz, ${startS}-${round(stopS - 0.02)} s, ${peak?.[0]} ${way}`
    })
}

async function load(stored: Record<string, string> = {}) {
  localStorage.clear()
  for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value)
  vi.resetModules()
  return import('./haptics')
}

async function play(cue: Cue, stored?: Record<string, string>): Promise<string[]> {
  const haptics = await load(stored)
  haptics[cue]()
  await new Promise((done) => setTimeout(done))
  return listVoices()
}

beforeEach(() => {
  RecordedContext.last = null
  RecordedContext.unlocks = true
  vi.stubGlobal('AudioContext', RecordedContext)
})

afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const CRITICAL_HIT = (startS: number) => [
  `triangle 175 Hz, ${startS}-${round(startS + 0.2)} s, 0.28 direct`,
  `sine 540-420 Hz, ${round(startS + 0.04)}-${round(startS + 0.26)} s, 0.2 direct`,
  `sine 540-420 Hz, ${round(startS + 0.04)}-${round(startS + 0.26)} s, 0.07 echo`,
]

describe('alert tones', () => {
  it.each<[Cue, { level: number; samples: number } | null, string[]]>([
    [
      'playRoutinePulse',
      { level: 0.18, samples: 400 },
      [
        'sine 240 Hz, 0-0.18 s, 0.22 direct',
        'sine 240 Hz, 0-0.18 s, 0.08 echo',
        'sine 900 Hz, 0.14-0.26 s, 0.14 direct',
        'sine 900 Hz, 0.14-0.26 s, 0.04 echo',
      ],
    ],
    [
      'playAttentionTone',
      { level: 0.2, samples: 500 },
      [
        'sine 440-660 Hz, 0-0.22 s, 0.22 direct',
        'sine 440-660 Hz, 0-0.22 s, 0.07 echo',
        'sine 560-880 Hz, 0.38-0.64 s, 0.25 direct',
        'sine 560-880 Hz, 0.38-0.64 s, 0.08 echo',
      ],
    ],
    ['playCriticalAlert', { level: 0.22, samples: 500 }, [0, 0.42, 0.84].flatMap(CRITICAL_HIT)],
    [
      'playSuccessChime',
      { level: 0.3, samples: 600 },
      [
        'sine 523.25 Hz, 0-0.28 s, 0.28 direct',
        'sine 523.25 Hz, 0-0.28 s, 0.1 echo',
        'sine 659.25 Hz, 0.2-0.68 s, 0.24 direct',
        'sine 659.25 Hz, 0.2-0.68 s, 0.1 echo',
        'sine 1318.5 Hz, 0.24-0.56 s, 0.06 direct',
      ],
    ],
    ['playErrorTone', null, ['sine 440-280 Hz, 0-0.36 s, 0.2 direct', 'sine 200 Hz, 0.08-0.36 s, 0.08 direct']],
  ])('%s', async (cue, reverb, voices) => {
    expect(await play(cue)).toEqual(voices)
    const echo = recorded().find(({ kind }) => kind === 'echo')
    expect(echo && { level: echo.output?.gain.value, samples: echo.buffer?.samples[1]?.length }).toEqual(
      reverb ?? undefined,
    )
  })

  it('swells and fades every voice without a click', async () => {
    await play('playErrorTone')
    const [glide, note] = recorded().filter(({ gain }) => gain.steps.length > 0)
    expect(glide?.gain.steps).toEqual([
      [0, 0],
      [0.2, 0.015],
      [0.0001, 0.36],
      [0, 0.37],
    ])
    expect(note?.gain.steps).toEqual([
      [0, 0.08],
      [0.08, 0.1],
      [0.08, 0.206],
      [0.0001, 0.36],
      [0, 0.37],
    ])
  })

  it('follow the volume, and are silent when muted', async () => {
    await play('playErrorTone', { tq_audio_prefs: '{"volume":0.4}' })
    expect(recorded()[0]?.gain.value).toBe(0.4)
    RecordedContext.last = null
    expect(await play('playCriticalAlert', { tq_audio_prefs: '{"muted":true}' })).toEqual([])
    expect(RecordedContext.last).toBeNull()
  })

  it('do not pile up while the page may not sound yet', async () => {
    RecordedContext.unlocks = false
    const { playCriticalAlert, playErrorTone } = await load()
    vi.useFakeTimers()
    playCriticalAlert()
    await vi.advanceTimersByTimeAsync(1000)
    RecordedContext.unlocks = true
    playErrorTone()
    await vi.advanceTimersByTimeAsync(0)
    expect(listVoices()).toHaveLength(2)
  })

  it('never disturb their caller', async () => {
    const warn = vi.spyOn(console, 'warn').mockReturnValue()
    vi.stubGlobal('AudioContext', undefined)
    await play('playErrorTone')
    expect(warn).not.toHaveBeenCalled()
    vi.stubGlobal('AudioContext', function refuse() {
      throw new Error('No audio device')
    })
    await play('playErrorTone')
    expect(warn.mock.calls.flat().join(' ')).toContain('playErrorTone failed')
  })
})

it.each([
  ['{"volume":3}', { volume: 1, muted: false }],
  ['{"volume":"loud","muted":"yes"}', { volume: 0.7, muted: false }],
  ['{"volume":0,"muted":true}', { volume: 0, muted: true }],
  ['not JSON', { volume: 0.7, muted: false }],
])('reads the stored sound settings %s', async (text, prefs) => {
  const { getAudioPrefs, setAudioPrefs } = await load({ tq_audio_prefs: text })
  expect(getAudioPrefs()).toEqual(prefs)
  setAudioPrefs({ muted: true })
  expect(JSON.parse(localStorage.getItem('tq_audio_prefs') ?? '')).toEqual({ ...prefs, muted: true })
})

describe('vibration', () => {
  const vibrate = vi.fn()
  const inShell = (isNativePlatform: boolean) =>
    vi.stubGlobal('Capacitor', { isNativePlatform: () => isNativePlatform })

  beforeEach(() => {
    vibrate.mockReset()
    Object.assign(navigator, { vibrate })
  })

  it.each<[Cue, number[]]>([
    ['vibrateLight', [12]],
    ['vibrateAttention', [14, 55, 14]],
    ['vibrateSuccess', [18, 38, 55]],
    ['vibrateCritical', [16, 48, 16, 48, 16]],
  ])('%s', async (cue, pattern) => {
    inShell(true)
    await play(cue)
    expect(vibrate.mock.calls).toEqual([[pattern]])
  })

  it.each([
    [true, undefined, true],
    [false, undefined, false],
    [false, 'true', true],
    [true, 'false', false],
  ])('in the phone shell (%s) with the switch at %s: %s', async (isNative, stored, isOn) => {
    inShell(isNative)
    const haptics = await load(stored ? { tq_haptics_enabled: stored } : {})
    haptics.vibrateLight()
    expect(vibrate).toHaveBeenCalledTimes(isOn ? 1 : 0)

    haptics.setHapticsEnabled(!isOn)
    haptics.vibrateLight()
    expect(vibrate).toHaveBeenCalledTimes(1)
    expect(localStorage.getItem('tq_haptics_enabled')).toBe(String(!isOn))
  })
})
