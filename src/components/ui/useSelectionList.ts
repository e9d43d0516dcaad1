import { type KeyboardEvent, useCallback, useRef, useState } from 'react'
import { toSearchText } from '../../utils/searchText'
import type { SelectOption } from './selectOptions'

interface SelectionList<Value extends string> {
  options: SelectOption<Value>[]
  selected: SelectOption<Value> | undefined
  onSelect: (value: Value) => void
}

const TYPING_PAUSE_MS = 600
/** With more options, typing narrows the list instead of moving in it. */
const MAX_BROWSED = 20

/** Opening, moving and choosing in a drawn selection list, by pointer and by keyboard. */
export function useSelectionList<Value extends string>({ options: all, selected, onSelect }: SelectionList<Value>) {
  const [isOpen, setIsOpen] = useState(false)
  const [search, setSearch] = useState('')
  const isSearchable = all.length > MAX_BROWSED
  const options = search ? all.filter(({ label }) => toSearchText(label).includes(toSearchText(search))) : all
  const [activeIndex, setActiveIndex] = useState(-1)
  const typed = useRef({ text: '', at: 0 })

  function narrow(text: string) {
    setSearch(text)
    setActiveIndex(0)
  }

  const isEnabled = (index: number) => options[index] !== undefined && !options[index].disabled
  const close = useCallback(() => setIsOpen(false), [])

  function open() {
    setSearch('')
    const selectedIndex = selected ? all.indexOf(selected) : -1
    setActiveIndex(selectedIndex >= 0 ? selectedIndex : nextEnabled(0, 1))
    setIsOpen(true)
  }

  function choose(index: number) {
    const option = options[index]
    if (!option || option.disabled) return
    onSelect(option.value)
    close()
  }

  /** The first option from `index` on that can be chosen; the present one when there is none. */
  function nextEnabled(index: number, step: 1 | -1): number {
    for (let next = index; next >= 0 && next < options.length; next += step) if (isEnabled(next)) return next
    return isOpen ? activeIndex : -1
  }

  function findTyped(letter: string): number {
    const now = Date.now()
    const isContinued = now - typed.current.at < TYPING_PAUSE_MS
    typed.current = { text: (isContinued ? typed.current.text : '') + letter.toLowerCase(), at: now }
    const found = options.findIndex(
      (option, index) => isEnabled(index) && option.label.toLowerCase().startsWith(typed.current.text),
    )
    return found >= 0 ? found : activeIndex
  }

  function handleKey(event: KeyboardEvent) {
    if (!isOpen) {
      if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return
      event.preventDefault()
      open()
      return
    }
    const moves: Record<string, () => number> = {
      ArrowDown: () => nextEnabled(activeIndex + 1, 1),
      ArrowUp: () => nextEnabled(activeIndex - 1, -1),
      Home: () => nextEnabled(0, 1),
      End: () => nextEnabled(options.length - 1, -1),
    }
    const move = moves[event.key]
    if (move) setActiveIndex(move())
    else if (event.key === 'Enter' || (event.key === ' ' && !search)) choose(activeIndex)
    else if (event.key === 'Escape') close()
    else if (event.key === 'Backspace' && search) narrow(search.slice(0, -1))
    else if (event.key.length === 1 && !event.ctrlKey && !event.metaKey) {
      if (isSearchable) narrow(search + event.key)
      else setActiveIndex(findTyped(event.key))
    } else {
      if (event.key === 'Tab') close()
      return
    }
    event.preventDefault()
  }

  return {
    options,
    search,
    isSearchable,
    isOpen,
    activeIndex,
    setActiveIndex,
    toggle: isOpen ? close : open,
    close,
    choose,
    handleKey,
  }
}
