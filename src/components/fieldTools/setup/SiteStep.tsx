/*
 * Lets the officer pick the patrol site and shows whether the position allows going on to the
 * briefing. A wide layout holds everything in one column, while the narrow one leaves the continue
 * button and its hint to a separate footer. Choosing, overriding the position, moving the site and
 * changing the step are all calls on the shared setup object, which then decides through
 * canContinue whether the button is enabled. The only state kept here is whether the question
 * before moving a site is open.
 */
import { ArrowRight, Check, MapPinOff, TriangleAlert } from 'lucide-react'
import { type ComponentProps, useState } from 'react'
import { formatDistance } from '../../../utils/distance'
import { Button } from '../../ui/Button'
import { ConfirmDialog } from '../../ui/ConfirmDialog'
import { Field } from '../../ui/Field'
import { Notice } from '../../ui/Notice'
import { Select } from '../../ui/Select'
import type { SelectOption } from '../../ui/selectOptions'
import { SignalCard } from './SignalCard'
import type { PatrolSetupState } from './usePatrolSetup'

export const LOADING_SITES = 'Loading sites…'

interface SiteStepProps {
  setup: PatrolSetupState
  /**
   * Holds only real sites: SiteSelect puts the empty entry in front itself.
   */
  options: SelectOption[]
}

/** Beside the map. */
export function WideSiteStep({ setup, options }: SiteStepProps) {
  const { site, location, canContinue } = setup
  // Only the acquiring status reads as waiting. A refused or timed-out position gets the second
  // wording, and the signal card above explains what to do.
  const hint = location.currentGPSStatus === 'acquiring' ? 'Awaiting Signal...' : 'Location Verification Required'
  // The row of chips hides itself when empty. Both of its children can render nothing, and without
  // that rule the column would still keep a gap for it.
  return (
    <div className="mx-auto flex min-h-full max-w-xl flex-col gap-6 p-6 lg:p-8 short:gap-3 short:p-4">
      <p className="text-label text-primary uppercase short:hidden">01. Initialization</p>
      <Obstacle obstacle={setup.obstacle} />
      <SignalCard setup={setup} isWide />
      <div>
        <h2 className="text-xl font-semibold">Designate Target</h2>
        <p className="mt-1 mb-4 text-sm text-muted-foreground">Select valid patrol zone from matrix</p>
        <SiteSelect aria-label="Patrol site" setup={setup} placeholder="Select Site..." options={options} />
      </div>
      <div className="flex flex-wrap gap-3 empty:hidden">
        {site && !location.siteLocationValid && (
          <p className="flex min-h-11 items-center gap-2 rounded-xl border border-warning/40 bg-warning/10 px-4 text-label text-warning uppercase">
            <TriangleAlert className="size-4" />
            NO COORDS
          </p>
        )}
        <OffSiteChip setup={setup} />
      </div>
      <div className="mt-auto">
        <Button
          variant="primary"
          size="lg"
          className="w-full"
          trailingIcon={ArrowRight}
          disabled={!canContinue}
          onClick={() => {
            // Guarded because not every browser has vibrate; otherwise the click would fail before
            // the step changes.
            navigator.vibrate?.(5)
            setup.setStep(2)
          }}
        >
          Synchronize Briefing
        </Button>
        <ContinueHint setup={setup} text={hint} />
      </div>
    </div>
  )
}

/**
 * Without an obstacle the falsy value itself is returned and nothing is drawn. The retry button
 * appears only if the obstacle brings a retry; inside the click handler it is called optionally
 * again, since TypeScript doesn't carry the outer check into a callback.
 */
function Obstacle({ obstacle }: Pick<PatrolSetupState, 'obstacle'>) {
  return (
    obstacle && (
      <Notice
        tone="warning"
        title={obstacle.title}
        action={obstacle.retry && <Button onClick={() => void obstacle.retry?.()}>Retry</Button>}
      >
        {obstacle.text}
      </Notice>
    )
  )
}

function OffSiteChip({ setup }: { setup: PatrolSetupState }) {
  const { offSiteDistanceM, location, canFixSite, isSiteMoved } = setup
  // Compared with null, not tested for truth, so that a distance of 0 would still count as a
  // value. The two buttons below have separate conditions and may both appear, while the check
  // mark shows only as long as this chip does.
  if (offSiteDistanceM === null) return null
  return (
    <div
      role="status"
      className="flex min-h-11 items-center gap-2 rounded-xl border border-destructive/40 bg-destructive/10 px-4 text-label text-destructive uppercase"
    >
      <MapPinOff className="size-4" />
      OFF-SITE {formatDistance(offSiteDistanceM)}
      {location.gps.canForceAccept && (
        <Button size="sm" title="I am at this site" onClick={location.forceAcceptLocation}>
          HERE
        </Button>
      )}
      {canFixSite && (
        <MoveSiteButton setup={setup} size="sm" title="Move the site to where I am">
          FIX
        </MoveSiteButton>
      )}
      {isSiteMoved && <Check aria-label="Site moved" className="size-4 text-success" />}
    </div>
  )
}

/** The office looks at sites from far away, too: there a slip would keep the officers from starting. */
function MoveSiteButton({ setup, ...props }: Pick<SiteStepProps, 'setup'> & ComponentProps<typeof Button>) {
  // Both callers render this button only when the off-site distance is set. The fallback to 0 in
  // the text satisfies the type, which allows null.
  const { site, offSiteDistanceM, fixSiteLocation } = setup
  // This state goes with the button: once the distance becomes null the caller stops drawing it,
  // and an open question disappears too. The click handler stands after the spread props, so a
  // caller can't pass one that skips the question.
  const [isAsking, setIsAsking] = useState(false)
  return (
    <>
      <Button {...props} onClick={() => setIsAsking(true)} />
      <ConfirmDialog
        isOpen={isAsking}
        title={`Move ${site?.name} to where you are?`}
        confirmLabel="Move Site"
        onConfirm={fixSiteLocation.run}
        onClose={() => setIsAsking(false)}
      >
        It lies {formatDistance(offSiteDistanceM ?? 0)} from here. From then on officers can start their patrol only
        here.
      </ConfirmDialog>
    </>
  )
}

/** In the sheet under the map. */
export function NarrowSiteStep({ setup, options }: SiteStepProps) {
  // Unlike the wide layout, this one adds a sentence for officers who aren't admins, telling them
  // to ask their office. It starts with a full stop because it continues the text in front of it.
  const { site, location, offSiteDistanceM, isAdmin, canFixSite } = setup
  return (
    <div className="space-y-3">
      <Obstacle obstacle={setup.obstacle} />
      <div>
        <h2 className="mb-1.5 text-sm font-medium">GPS Status</h2>
        <SignalCard setup={setup} isWide={false} />
      </div>
      <Field label="Patrol Location" hint={site?.address}>
        <SiteSelect setup={setup} dropDirection="bottom" placeholder="Choose patrol site..." options={options} />
      </Field>
      {site && !location.siteLocationValid && <Notice tone="warning">No GPS coordinates set for this site</Notice>}
      {offSiteDistanceM !== null && (
        <Notice
          tone="destructive"
          icon={MapPinOff}
          action={
            <>
              {location.gps.canForceAccept && <Button onClick={location.forceAcceptLocation}>Accept Here</Button>}
              {canFixSite && <MoveSiteButton setup={setup}>Move Site Here</MoveSiteButton>}
            </>
          }
        >
          Off-site — {formatDistance(offSiteDistanceM)} away
          {!isAdmin && '. If you stand at the site, ask your office to correct its place.'}
        </Notice>
      )}
    </div>
  )
}

export function NarrowSiteFooter({ setup }: { setup: PatrolSetupState }) {
  // The hint's wording depends on whether the fix is usable, whereas the wide layout goes by the
  // status, so the two may say different things in the same situation.
  return (
    <>
      <Button
        variant="primary"
        size="lg"
        className="w-full"
        trailingIcon={ArrowRight}
        disabled={!setup.canContinue}
        onClick={() => setup.setStep(2)}
      >
        Continue to Briefing
      </Button>
      <ContinueHint
        setup={setup}
        text={setup.location.gps.isUsable ? 'Location verification required' : 'Awaiting GPS signal...'}
      />
    </>
  )
}

interface SiteSelectProps extends SiteStepProps {
  placeholder: string
  dropDirection?: 'bottom'
  'aria-label'?: string
}

/**
 * What remains in list, such as dropDirection or aria-label, goes on to Select unchanged and comes
 * last, so it would override a prop of the same name set here.
 */
function SiteSelect({ setup, placeholder, options, ...list }: SiteSelectProps) {
  // With no site chosen the value is '', which matches the disabled first entry. That entry
  // therefore serves as the prompt, or as the loading message, but can't be picked again to clear
  // a choice.
  const label = setup.isLoadingSites ? LOADING_SITES : placeholder
  return (
    <Select
      fullWidth
      value={setup.site?.id ?? ''}
      options={[{ value: '', label, disabled: true }, ...options]}
      onChange={({ target }) => setup.chooseSite(target.value)}
      {...list}
    />
  )
}

function ContinueHint({ setup, text }: { setup: PatrolSetupState; text: string }) {
  const { site, isLoadingCheckpoints, location } = setup
  // Silent without a site, and once the patrol may start with its checkpoints loaded. If the
  // position is fine but checkpoints are still loading, the hint stays and its loading text
  // replaces the one passed in. The button goes by canContinue, so a new condition there needs a
  // matching one here.
  if (!site || (location.canStartPatrol && !isLoadingCheckpoints)) return null
  return (
    <p role="status" className="mt-2 text-center text-sm text-muted-foreground">
      {isLoadingCheckpoints ? 'Loading checkpoints…' : text}
    </p>
  )
}
