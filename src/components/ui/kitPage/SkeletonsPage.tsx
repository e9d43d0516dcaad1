import type { ReactNode } from 'react'
import { Card } from '../Card'
import {
  Skeleton,
  SkeletonAgentChat,
  SkeletonAnalytics,
  SkeletonAvatar,
  SkeletonCommandCenter,
  SkeletonIncidentCard,
  SkeletonIncidents,
  SkeletonListItem,
  SkeletonListRow,
  SkeletonPersonnelCard,
  SkeletonReports,
  SkeletonSettings,
  SkeletonSiteCard,
  SkeletonStatGrid,
  SkeletonTable,
} from '../Skeleton'

const SCREENS: [string, ReactNode][] = [
  ['Command centre', <SkeletonCommandCenter key="command" />],
  ['Incidents', <SkeletonIncidents key="incidents" />],
  ['Analytics', <SkeletonAnalytics key="analytics" />],
  ['Assistant', <SkeletonAgentChat key="agent" className="h-[820px]" />],
  ['Reports', <SkeletonReports key="reports" className="h-[820px]" />],
  ['Settings', <SkeletonSettings key="settings" />],
]

export function SkeletonsPage() {
  return (
    <>
      <div className="grid gap-4 sm:grid-cols-2 lg:grid-cols-4">
        <SkeletonPersonnelCard />
        <SkeletonSiteCard delay={60} />
        <SkeletonListItem delay={120} />
        <div className="space-y-4">
          <SkeletonListRow delay={180} />
          <SkeletonIncidentCard delay={240} />
        </div>
      </div>
      <div className="flex items-center gap-4">
        <SkeletonAvatar size={64} />
        <Skeleton width={120} height={40} variant="rounded" />
        <Skeleton width="30%" height={16} variant="text" />
        <Skeleton width={120} height={40} animate={false} />
      </div>
      <SkeletonStatGrid count={6} />
      <SkeletonTable rows={3} />
      {SCREENS.map(([title, screen]) => (
        <Card key={title} title={title} isFlush>
          {screen}
        </Card>
      ))}
    </>
  )
}
