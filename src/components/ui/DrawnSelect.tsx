import { Check, ChevronDown, Search } from 'lucide-react'
import { type ComponentProps, type Ref, useEffect, useId, useImperativeHandle, useRef } from 'react'
import { classNames } from '../../utils/classNames'
import { AnimatePresence } from './AnimatePresence'
import { fitList } from './fitList'
import { MotionDiv } from './MotionDiv'
import type { SelectOption } from './selectOptions'
import { useDropDirection } from './useDropDirection'
import { useSelectionList } from './useSelectionList'

interface DrawnSelectProps<Value extends string> {
  options: SelectOption<Value>[]
  selected: SelectOption<Value> | undefined
  placeholder: string
  dropDirection?: 'top' | 'bottom'
  onSelect: (value: Value) => void
  triggerAttributes: ComponentProps<'button'>
  triggerRef?: Ref<HTMLButtonElement>
  triggerLook: string
}

export function DrawnSelect<Value extends string>({
  options: allOptions,
  selected,
  placeholder,
  dropDirection,
  onSelect,
  triggerAttributes,
  triggerRef,
  triggerLook,
}: DrawnSelectProps<Value>) {
  const listId = useId()
  const root = useRef<HTMLDivElement>(null)
  const trigger = useRef<HTMLButtonElement>(null)
  const activeRow = useRef<HTMLDivElement>(null)
  const list = useSelectionList({ options: allOptions, selected, onSelect })
  const { options, isOpen, activeIndex, setActiveIndex, toggle, close, choose, handleKey } = list
  const direction = useDropDirection(trigger, isOpen, dropDirection)
  useImperativeHandle(triggerRef, () => trigger.current as HTMLButtonElement)

  useEffect(() => {
    function closeFromOutside(event: MouseEvent) {
      if (!root.current?.contains(event.target as Node)) close()
    }
    document.addEventListener('mousedown', closeFromOutside)
    return () => document.removeEventListener('mousedown', closeFromOutside)
  }, [close])

  // biome-ignore lint/correctness/useExhaustiveDependencies: the reference points at the row of activeIndex.
  useEffect(() => {
    if (isOpen) activeRow.current?.scrollIntoView?.({ block: 'nearest' })
  }, [isOpen, activeIndex])

  const isOff = triggerAttributes.disabled
  const rowId = (index: number) => `${listId}-${index}`
  const slide = direction === 'top' ? 8 : -8
  return (
    <div ref={root}>
      <button
        {...triggerAttributes}
        // Not `disabled`: most are so only while their change is saved, and would lose the keyboard's focus.
        disabled={undefined}
        aria-disabled={isOff}
        ref={trigger}
        type="button"
        role="combobox"
        aria-haspopup="listbox"
        aria-expanded={isOpen}
        aria-controls={isOpen ? listId : undefined}
        aria-activedescendant={isOpen && activeIndex >= 0 ? rowId(activeIndex) : undefined}
        onClick={() => !isOff && toggle()}
        onKeyDown={(event) => !isOff && handleKey(event)}
        className={classNames(triggerLook, 'flex items-center gap-2 text-left')}
      >
        <span
          className={classNames('min-w-0 flex-1 truncate font-bold uppercase', !selected && 'text-muted-foreground')}
        >
          {selected ? selected.label : placeholder}
        </span>
        <ChevronDown
          className={classNames('size-4 shrink-0 text-muted-foreground transition-transform', isOpen && 'rotate-180')}
        />
      </button>
      <AnimatePresence>
        {isOpen && (
          <MotionDiv
            key="list"
            ref={fitList}
            id={listId}
            role="listbox"
            aria-label={placeholder}
            initial={{ opacity: 0, scale: 0.98, y: slide }}
            animate={{ opacity: 1, scale: 1, y: 0 }}
            exit={{ opacity: 0, scale: 0.98, y: slide }}
            transition={{ duration: 0.2 }}
            className={classNames(
              'absolute left-0 z-drawer max-h-75 w-max max-w-90 min-w-full overflow-y-auto rounded-xl border bg-raised p-1 shadow-raised',
              direction === 'top' ? 'bottom-full mb-2 origin-bottom' : 'top-full mt-2 origin-top',
            )}
          >
            {list.isSearchable && (
              <div className="sticky -top-1 z-1 -mx-1 -mt-1 flex items-center gap-2 border-b bg-raised px-3 py-2.5 text-sm whitespace-nowrap text-muted-foreground">
                <Search className="size-4 shrink-0" />
                {list.search ? <span className="truncate text-foreground">{list.search}</span> : 'Type to search'}
              </div>
            )}
            {options.length === 0 && (
              <p className="px-3 py-2.5 text-sm text-muted-foreground">
                {list.search ? 'No match' : 'No telemetry data'}
              </p>
            )}
            {options.map((option, index) => (
              // The keyboard moves through the list from the trigger, which keeps the focus.
              // biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/useFocusableInteractive: see above
              <div
                key={option.value}
                id={rowId(index)}
                ref={index === activeIndex ? activeRow : undefined}
                role="option"
                aria-selected={option === selected}
                aria-disabled={option.disabled}
                onPointerMove={() => !option.disabled && setActiveIndex(index)}
                onMouseDown={(event) => event.preventDefault()}
                onClick={() => choose(index)}
                className={classNames(
                  'flex min-h-10 items-center gap-2 rounded-lg px-3 text-sm',
                  option.disabled ? 'cursor-not-allowed opacity-30' : 'cursor-pointer',
                  option === selected && 'bg-primary/10 font-semibold text-primary',
                  index === activeIndex && option !== selected && 'bg-foreground/5',
                  index === activeIndex && option === selected && 'bg-primary/15',
                )}
              >
                {/* Of many names, those that begin alike must be told apart. */}
                <span className={classNames('min-w-0 flex-1', list.isSearchable ? 'py-1 wrap-anywhere' : 'truncate')}>
                  {option.label}
                </span>
                {option === selected && <Check className="size-4 shrink-0" />}
              </div>
            ))}
          </MotionDiv>
        )}
      </AnimatePresence>
    </div>
  )
}
