import { useEffect, useEffectEvent, useState } from 'react'

/** How the forms with entries ask, the topmost last. */
const openForms: ((leave: () => void) => void)[] = []

/** For what leads to another screen past an open form: where something was typed into it, that asks first. */
export function leaveForm(leave: () => void): void {
  const ask = openForms.at(-1)
  if (ask) ask(leave)
  else leave()
}

/** While a form holds the newest entry of the browser's history, a screen opened from it takes that entry's place. */
export const isBackHeld = () => openForms.length > 0

interface EntryGuardOptions {
  isForm: boolean
  /** The form knows of entries itself: what is chosen with a button is no input. */
  isChanged: boolean
  /** Nothing would be lost: Back just closes the form. */
  isSaved: boolean
  isLocked: boolean
  onClose: () => void
}

/**
 * Asks before a form throws away what was entered: by `close`, on Escape and Back, and on the way to another screen.
 * Back is met by an entry of its own in the browser's history, which goes with the form.
 */
export function useEntryGuard({ isForm, isChanged, isSaved, isLocked, onClose }: EntryGuardOptions) {
  // The browser's history outlives a reload.
  const [id] = useState(() => crypto.randomUUID())
  const [isTouched, setIsTouched] = useState(false)
  if (isForm && isChanged && !isTouched) setIsTouched(true)
  /** `from` is the field that had the focus; `leave` leads on once the entries are given up. */
  const [question, setQuestion] = useState<{ from: Element | null; leave?: () => void } | null>(null)
  const hasEntries = isTouched && !isSaved

  const ask = (leave?: () => void) => setQuestion({ from: document.activeElement, leave })
  const hearBack = useEffectEvent(() => {
    if (isHolding(id)) return
    if (isLocked) holdBack(id)
    else if (question) keepEditing()
    else if (hasEntries) {
      // On phones, a second Back takes the question back.
      holdBack(id)
      ask()
    } else onClose()
  })
  // The field that was left for this question may have been saved meanwhile.
  const isAnswered = question !== null && isSaved
  const answer = useEffectEvent(() => discard())
  useEffect(() => {
    if (isAnswered) answer()
  }, [isAnswered])

  const hearLeave = useEffectEvent((leave: () => void) => (hasEntries ? ask(leave) : leave()))

  useEffect(() => {
    if (!isTouched) return
    const askFirst = (leave: () => void) => hearLeave(leave)
    const onPopState = () => hearBack()
    holdBack(id)
    openForms.push(askFirst)
    window.addEventListener('popstate', onPopState)
    return () => {
      window.removeEventListener('popstate', onPopState)
      openForms.splice(openForms.indexOf(askFirst), 1)
      releaseBack(id)
    }
  }, [isTouched, id])

  function discard() {
    const leave = question?.leave
    onClose()
    // The form takes its entry out of the history first.
    if (leave && isHolding(id)) window.addEventListener('popstate', leave, { once: true })
    else leave?.()
  }

  function keepEditing() {
    if (question?.from instanceof HTMLElement) question.from.focus()
    setQuestion(null)
    holdBack(id)
  }

  return {
    hasEntries,
    isAsking: question !== null,
    ask,
    close() {
      if (!hasEntries) onClose()
      else if (!question) ask()
    },
    touch: () => isForm && setIsTouched(true),
    keepEditing,
    discard,
  }
}

export const isHolding = (id: string) => window.history.state?.heldBy === id

const RELEASED = 'nobody'

export function holdBack(id: string): void {
  if (isHolding(id)) return
  const state = { ...window.history.state, heldBy: id }
  if (isHolding(RELEASED)) window.history.replaceState(state, '')
  else window.history.pushState(state, '')
}

/** What opens in the same moment takes the entry over: the browser goes back later, and would close it. */
export function releaseBack(id: string): void {
  if (!isHolding(id)) return
  window.history.replaceState({ ...window.history.state, heldBy: RELEASED }, '')
  setTimeout(() => isHolding(RELEASED) && window.history.back())
}
