import { ArrowLeft } from 'lucide-react'
import type { ReactNode } from 'react'
import { classNames } from '../../utils/classNames'
import { IconButton } from './Button'
import { useOpenedTitle } from './useOpenedTitle'

const COLUMN = 'mx-auto w-full max-w-page px-page'

interface ScreenFrameProps {
  /** Only told to screen readers where the header of the shell shows it already, unless there is a way back. */
  title: ReactNode
  description?: ReactNode
  /** Shows a way back before the title. */
  onBack?: () => void
  /** Buttons at the right of the title. */
  actions?: ReactNode
  /** Search, tabs and filters: stays under the title while the content scrolls. */
  toolbar?: ReactNode
  children: ReactNode
}

/** A whole screen: its head stays, its content scrolls, both keep clear of notches and home bars. */
export function ScreenFrame({ title, description, onBack, actions, toolbar, children }: ScreenFrameProps) {
  const isNamed = !onBack
  /** Of a site or client, name and owner are read in full. */
  const standsBelowOnPhone = Boolean(onBack && description && actions)
  const heading = useOpenedTitle(!isNamed)
  return (
    <div className="flex h-full min-h-0 flex-col">
      <header
        className={classNames(
          'shrink-0 border-b bg-background pt-safe-top',
          isNamed && !actions && !toolbar && 'in-data-shell-title:max-xl:sr-only',
        )}
      >
        <div className={classNames('flex flex-wrap items-center gap-x-3 gap-y-2 py-3', COLUMN)}>
          {onBack && <IconButton icon={ArrowLeft} label="Back" onClick={onBack} className="-ml-2" />}
          <div
            className={classNames(
              'min-w-0 flex-1 enlarged:min-w-3/4',
              standsBelowOnPhone && 'max-sm:order-1 max-sm:basis-full',
              isNamed && 'in-data-shell-title:max-xl:sr-only enlarged:whitespace-normal!',
            )}
          >
            <h1
              ref={heading}
              tabIndex={-1}
              className="line-clamp-4 w-fit text-xl wrap-anywhere font-bold tracking-tight"
            >
              {title}
            </h1>
            {description && <p className="line-clamp-4 text-sm text-muted-foreground sm:line-clamp-2">{description}</p>}
          </div>
          {actions && <div className="ml-auto flex items-center gap-2 enlarged:flex-wrap">{actions}</div>}
          {toolbar && (
            <div
              className={classNames(
                'flex w-full min-w-0 flex-wrap items-center gap-3',
                isNamed &&
                  'in-data-shell-title:max-xl:-order-1 in-data-shell-title:max-xl:w-auto in-data-shell-title:max-xl:flex-1 in-data-shell-title:max-xl:basis-52',
              )}
            >
              {toolbar}
            </div>
          )}
        </div>
      </header>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a text without any control must scroll by keyboard too. */}
      <main tabIndex={0} className="min-h-0 flex-1 scroll-py-4 overflow-y-auto -outline-offset-2">
        <div
          className={classNames(
            'flex flex-col gap-4 pt-4 pb-[calc(1.5rem+var(--spacing-safe-bottom))] sm:gap-5',
            COLUMN,
          )}
        >
          {children}
        </div>
      </main>
    </div>
  )
}
