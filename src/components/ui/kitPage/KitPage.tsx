import { type ReactNode, useEffect, useState } from 'react'
import { ThemeToggle } from '../Avatar'
import { ScreenFrame } from '../ScreenFrame'
import { TabGroup } from '../TabGroup'
import { AdministratorExample } from './AdministratorExample'
import { ControlsPage } from './ControlsPage'
import { ExamplePage } from './ExamplePage'
import { FeedbackPage } from './FeedbackPage'
import { OfficerPage } from './OfficerPage'
import { PatrolExample } from './PatrolExample'
import { SkeletonsPage } from './SkeletonsPage'

const PAGES: Record<string, { label: string; page: () => ReactNode }> = {
  example: { label: 'Example', page: ExamplePage },
  controls: { label: 'Controls', page: ControlsPage },
  feedback: { label: 'Feedback', page: FeedbackPage },
  officer: { label: 'Officer', page: OfficerPage },
  skeletons: { label: 'Skeletons', page: SkeletonsPage },
}
const TABS = Object.entries(PAGES).map(([id, { label }]) => ({ id, label }))

/** Examples that take the whole window; pages link to them. */
const WHOLE_SCREENS: Record<string, () => ReactNode> = { administrator: AdministratorExample, patrol: PatrolExample }

/** Every piece of the kit in every state: to look at while designing, and for the browser tests. */
export function KitPage() {
  const [pageId, setPageId] = useState(readHash)
  const Page = PAGES[pageId]?.page ?? ExamplePage

  useEffect(() => {
    const follow = () => setPageId(readHash())
    window.addEventListener('hashchange', follow)
    return () => window.removeEventListener('hashchange', follow)
  }, [])

  const WholeScreen = WHOLE_SCREENS[pageId]
  if (WholeScreen) return <WholeScreen />
  return (
    <div className="h-dvh">
      <ScreenFrame
        title="Interface kit"
        description="What the screens are drawn with"
        actions={<ThemeToggle />}
        toolbar={
          <TabGroup
            options={TABS}
            value={pageId}
            onChange={(id) => {
              window.location.hash = id
            }}
            scrollable
            fullWidth={false}
            className="max-w-full"
          />
        }
      >
        <Page />
      </ScreenFrame>
    </div>
  )
}

function readHash(): string {
  return window.location.hash.slice(1) || 'example'
}
