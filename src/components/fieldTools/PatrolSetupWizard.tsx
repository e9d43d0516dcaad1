import { Suspense } from 'react'
import { createLogger } from '../../config/logger'
import { MAP_ACCESS_TOKEN } from '../../config/mapboxConfig'
import { useMediaQuery } from '../../controllers/useMediaQuery'
import { countOf } from '../../utils/countOf'
import { nameSitesApart } from '../../utils/siteNames'
import { DraggableBottomSheet } from '../ui/DraggableBottomSheet'
import { LoadingState } from '../ui/LoadingState'
import { lazyWithRetryNamed } from '../ui/lazyWithRetry'
import { NarrowBriefingFooter, NarrowBriefingStep, WideBriefingStep } from './setup/BriefingStep'
import { SetupHeader } from './setup/SetupHeader'
import { LOADING_SITES, NarrowSiteFooter, NarrowSiteStep, WideSiteStep } from './setup/SiteStep'
import { putNearFirst } from './setup/siteOrder'
import { type PatrolSetupProps, type PatrolSetupState, usePatrolSetup } from './setup/usePatrolSetup'

/** The map has the rest of a phone: where there is none, a line. The choice of the site is whole in any case. */
const SHEET_HEIGHT = MAP_ACCESS_TOKEN ? 'clamp(46dvh, 26rem, 62dvh)' : 'calc(100dvh - 8rem - var(--spacing-safe-top))'

const logger = createLogger('PatrolSetup')

// By far the heaviest part: header, sites and texts do not wait for it.
const PatrolMapbox = lazyWithRetryNamed(() => import('../maps/PatrolMapbox'), 'PatrolMapbox')

/** Leads an officer from a site and a position through the briefing to a running patrol. */
export function PatrolSetupWizard(props: PatrolSetupProps) {
  const { sites, onCancel } = props
  const setup = usePatrolSetup(props)
  const { step, site } = setup
  const briefedSite = step === 2 ? site : null
  const isWide = useMediaQuery('(width >= 48rem)')

  return (
    <div className="flex h-full flex-col overflow-hidden bg-background">
      <SetupHeader step={step} isAdmin={setup.isAdmin} onCancel={onCancel} />
      <main className="flex min-h-0 flex-1" style={isWide ? undefined : { paddingBottom: SHEET_HEIGHT }}>
        <div className="min-w-0 flex-1">
          <Suspense fallback={<LoadingState label="Loading telemetry map" className="size-full min-h-0!" />}>
            <PatrolMapbox
              site={site}
              sites={sites}
              onGPSChange={setup.receiveCheck}
              onMapReady={() => logger.info('Mapbox map ready')}
              onRetryGPSRef={setup.receiveRetry}
            />
          </Suspense>
        </div>
        {isWide ? (
          <div className="w-1/2 shrink-0 overflow-y-auto border-l bg-raised">
            {briefedSite ? (
              <WideBriefingStep setup={setup} site={briefedSite} />
            ) : (
              <WideSiteStep
                setup={setup}
                options={sites.map(({ id, name, address }) => ({
                  value: id,
                  label: `${name} • ${address?.split(',')[0] || 'N/A'}`,
                }))}
              />
            )}
          </div>
        ) : (
          <DraggableBottomSheet
            // The officer vouches for having read the briefing: it opens high enough to be read.
            key={step}
            defaultExpanded={step === 2}
            isOpen
            showContentCollapsed
            showCloseButton={false}
            collapsedHeight={SHEET_HEIGHT}
            expandedHeight="92dvh"
            footer={briefedSite ? <NarrowBriefingFooter setup={setup} /> : <NarrowSiteFooter setup={setup} />}
            {...(step === 1
              ? {
                  title: 'Select Site',
                  subtitle: describeCount(setup, sites.length),
                }
              : {
                  title: site?.name ?? 'Site Details',
                  subtitle: [countOf(site?.checkpoints.length ?? 0, 'checkpoint'), site?.clientName]
                    .filter(Boolean)
                    .join(' • '),
                })}
          >
            {briefedSite ? (
              <NarrowBriefingStep setup={setup} site={briefedSite} />
            ) : (
              <NarrowSiteStep
                setup={setup}
                options={putNearFirst(nameSitesApart(sites), setup.location.userLocation).map(({ id, name }) => ({
                  value: id,
                  label: name,
                }))}
              />
            )}
          </DraggableBottomSheet>
        )}
      </main>
    </div>
  )
}

/** Nothing where the number is unknown: the notice below tells why. */
function describeCount({ isLoadingSites, obstacle }: PatrolSetupState, count: number): string | undefined {
  if (isLoadingSites) return LOADING_SITES
  return count === 0 && obstacle?.retry ? undefined : `${countOf(count, 'site')} available`
}
