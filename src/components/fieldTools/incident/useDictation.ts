import { useEffect, useRef, useState } from 'react'
import { createLogger } from '../../../config/logger'
import { useToast } from '../../../providers/ToastProvider'

const logger = createLogger('IncidentModal')

interface RecognitionEvent {
  results: ArrayLike<ArrayLike<{ transcript: string }> & { isFinal: boolean }>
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
    Object.assign(recogniser, { lang: 'en-US', continuous: true, interimResults: true })
    recogniser.onresult = ({ results }) => {
      const heard = Array.from(results)
      const texts = heard.map((alternatives) => alternatives[0]?.transcript ?? '')
      const known = finalCount
      finalCount = heard.filter(({ isFinal }) => isFinal).length
      const added = texts.filter((_, index) => heard[index]?.isFinal).slice(known)
      const text = added.join(' ').replace(/\s+/g, ' ').trim()
      if (text) onText(text)
      setInterimText(texts.filter((_, index) => !heard[index]?.isFinal).join(''))
    }
    recogniser.onerror = ({ error }) => {
      logger.error('Speech recognition error:', error)
      const failure = error in FAILURES ? FAILURES[error] : STOPPED
      if (failure) toast[failure[0]](failure[1], failure[2])
    }
    recogniser.onend = () => {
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
