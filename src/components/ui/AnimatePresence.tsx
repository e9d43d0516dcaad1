import {
  Children,
  createContext,
  isValidElement,
  type ReactElement,
  type ReactNode,
  useContext,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'

interface Presence {
  /** The element is gone for the screen, and still drawn for its way out. */
  isLeaving: boolean
  /** Whether what is there from the start enters as well. */
  entersAtStart: boolean
  /** It was not there from the start. */
  isLater: boolean
  /** The element stays until the way out has ended. */
  waitFor: (end: Promise<void>) => void
}

const PresenceContext = createContext<Presence>({
  isLeaving: false,
  entersAtStart: true,
  isLater: false,
  waitFor: () => {},
})

export const usePresence = () => useContext(PresenceContext)

interface AnimatePresenceProps {
  /** Keyed elements with `MotionDiv`s in them. */
  children: ReactNode
  /** False lets what is there from the start stand still. */
  initial?: boolean
  /** "wait" lets the old one leave before the next one comes. */
  mode?: 'wait'
}

/** Draws elements that are gone until the `MotionDiv`s in them have played their `exit`. */
export function AnimatePresence({ children, initial = true, mode }: AnimatePresenceProps) {
  const present = new Map(
    Children.toArray(children).flatMap((child) => (isValidElement(child) ? [[String(child.key), child]] : [])),
  )
  const lastDrawn = useRef(new Map<string, ReactElement>())
  const isFirst = useRef(true)
  const [drawnKeys, setDrawnKeys] = useState(() => [...present.keys()])

  const leavingKeys = drawnKeys.filter((key) => !present.has(key))
  const isWaiting = mode === 'wait' && leavingKeys.length > 0
  const keys = isWaiting ? leavingKeys : merge([...present.keys()], drawnKeys)
  if (keys.join() !== drawnKeys.join()) setDrawnKeys(keys)

  useLayoutEffect(() => {
    isFirst.current = false
    for (const [key, element] of present) lastDrawn.current.set(key, element)
  })

  return keys.map((key) => (
    <PresenceChild
      key={key}
      isLeaving={!present.has(key)}
      entersAtStart={initial || !isFirst.current}
      isLater={!isFirst.current}
      onGone={() => setDrawnKeys((current) => current.filter((drawn) => drawn !== key))}
    >
      {present.get(key) ?? lastDrawn.current.get(key)}
    </PresenceChild>
  ))
}

/** The present ones in their order, and those that leave where they were. */
function merge(present: string[], drawn: string[]): string[] {
  const merged = [...present]
  drawn.forEach((key, index) => {
    if (!merged.includes(key)) merged.splice(Math.min(index, merged.length), 0, key)
  })
  return merged
}

interface PresenceChildProps {
  isLeaving: boolean
  entersAtStart: boolean
  isLater: boolean
  onGone: () => void
  children: ReactNode
}

function PresenceChild({ isLeaving, entersAtStart, isLater, onGone, children }: PresenceChildProps) {
  const ends = useRef<Promise<void>[]>([])
  const leave = useEffectEvent(onGone)

  useEffect(() => {
    if (!isLeaving) return
    // The elements inside have begun their way out: their effects run before this one.
    let isCurrent = true
    void Promise.all(ends.current).then(() => isCurrent && leave())
    return () => {
      isCurrent = false
      ends.current = []
    }
  }, [isLeaving])

  const presence = useMemo(
    () => ({ isLeaving, entersAtStart, isLater, waitFor: (end: Promise<void>) => void ends.current.push(end) }),
    [isLeaving, entersAtStart, isLater],
  )
  return <PresenceContext value={presence}>{children}</PresenceContext>
}
