import { useEffect, useRef, useState } from 'react'
import { createLogger } from '../../../config/logger'
import { useToast } from '../../../providers/ToastProvider'
import { isAndroidDevice } from '../../../utils/deviceDetection'

const logger = createLogger('IncidentModal')

type RecognitionResult = ArrayLike<{ transcript: string; confidence: number }> & { isFinal: boolean }

interface RecognitionEvent {
  results: ArrayLike<RecognitionResult>
}

/** The platform's own speech recognition, which its type library does not know yet. */
interface Recogniser {
  lang: string
  continuous: boolean
  interimResults: boolean
  onresult: (event: RecognitionEvent) => void
  onerror: (event: { error: string }) => void
  onend: () => void
  start(): void
  stop(): void
  abort(): void
}
type RecogniserClass = new () => Recogniser

const BLOCKED = ['error', 'Mic Blocked', 'Microphone access was denied. Check your browser permissions.'] as const
const FAILURES: Record<string, readonly ['error' | 'warning', string, string] | null> = {
  'not-allowed': BLOCKED,
  'service-not-allowed': BLOCKED,
  'no-speech': ['warning', 'No Speech', 'No speech detected. Tap DICTATE to try again.'],
  'audio-capture': ['error', 'No Microphone', 'No microphone found. Check your device.'],
  aborted: null,
}
const STOPPED = ['warning', 'Dictation Error', 'Speech recognition stopped unexpectedly.'] as const

/** Hands over every sentence as soon as it is final, so that what is typed meanwhile stays. */
export function useDictation(onText: (text: string) => void) {
  const toast = useToast()
  const [isDictating, setIsDictating] = useState(false)
  const [interimText, setInterimText] = useState('')
  const running = useRef<Recogniser | null>(null)

  useEffect(() => () => running.current?.abort(), [])

  function toggle() {
    if (running.current) {
      running.current.stop()
      return
    }
    const { SpeechRecognition, webkitSpeechRecognition } = window as unknown as Record<string, RecogniserClass>
    const Recognition = SpeechRecognition ?? webkitSpeechRecognition
    if (!Recognition) {
      toast.warning('Not Supported', 'Voice dictation is not supported in this browser.')
      return
    }
    const recogniser = new Recognition()
    let finalCount = 0
    /** The newest state of a sentence on Android. */
    let growingText = ''
    Object.assign(recogniser, { lang: 'en-US', continuous: true, interimResults: true })
    recogniser.onresult = ({ results }) => {
      const heard = Array.from(results)
      const known = finalCount
      const finals = heard.filter(isSettled)
      finalCount = finals.length
      const text = finals.slice(known).map(readWords).join(' ').replace(/\s+/g, ' ').trim()
      if (text) onText(text)
      const open = heard.slice(heard.findLastIndex(isSettled) + 1)
      growingText = open.findLast(({ isFinal }) => isFinal)?.[0]?.transcript.trim() ?? ''
      setInterimText(growingText || open.map(readWords).join(''))
    }
    recogniser.onerror = ({ error }) => {
      logger.error('Speech recognition error:', error)
      const failure = error in FAILURES ? FAILURES[error] : STOPPED
      if (failure) toast[failure[0]](failure[1], failure[2])
    }
    recogniser.onend = () => {
      // Some phones are sure of nothing.
      if (growingText) onText(growingText)
      running.current = null
      setIsDictating(false)
      setInterimText('')
    }
    try {
      recogniser.start()
      running.current = recogniser
      setIsDictating(true)
    } catch (error) {
      logger.error('Failed to start speech recognition:', error)
      toast.error('Dictation Failed', 'Could not start voice input.')
    }
  }

  return { isDictating, interimText, toggle }
}

/** Android calls each state of a growing sentence final, and is sure of the last one alone. */
function isSettled(result: RecognitionResult): boolean {
  return result.isFinal && !(isAndroidDevice() && result[0]?.confidence === 0)
}

function readWords(result: RecognitionResult): string {
  return result[0]?.transcript ?? ''
}
