import type { ReactNode } from 'react'
import { classNames } from '../../utils/classNames'

interface SplitScreenProps {
  list: ReactNode
  /** The chosen entry, or a word that none is chosen. */
  details: ReactNode
  /** On small screens the details take the place of the list. */
  hasSelection: boolean
}

/** A list and the details of one entry, each scrolling by itself. */
export function SplitScreen({ list, details, hasSelection }: SplitScreenProps) {
  return (
    <div className="flex h-full">
      <div
        className={classNames('min-w-0 max-lg:w-full lg:w-96 lg:shrink-0 lg:border-r', hasSelection && 'max-lg:hidden')}
      >
        {list}
      </div>
      <div className={classNames('min-w-0 flex-1', !hasSelection && 'max-lg:hidden')}>{details}</div>
    </div>
  )
}
