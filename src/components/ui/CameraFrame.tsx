import type { ReactNode } from 'react'
import { classNames } from '../../utils/classNames'

/** On a phone on its side the first two take about half of its height; the third has room there. */
const VIEWFINDERS = {
  square: 'aspect-square w-[min(70%,18rem,48dvh)]',
  wide: 'aspect-4/3 w-[min(86%,32rem,64dvh)]',
  /** The shape of a bank card, with a line to lay its middle on. */
  card: 'aspect-[1.586] w-[min(85%,340px)] after:absolute after:inset-x-6 after:top-1/2 after:h-px after:animate-pulse after:bg-cyan',
}
const CORNERS = [
  'top-0 left-0 rounded-tl-3xl border-t-4 border-l-4',
  'top-0 right-0 rounded-tr-3xl border-t-4 border-r-4',
  'bottom-0 left-0 rounded-bl-3xl border-b-4 border-l-4',
  'right-0 bottom-0 rounded-br-3xl border-r-4 border-b-4',
]

interface CameraFrameProps {
  /** The live picture: a `video` or a still. It fills the frame. */
  children?: ReactNode
  /** Where to hold what is read: square for codes, wide for a photo, card for a licence. */
  viewfinder?: keyof typeof VIEWFINDERS
  /** One line under the viewfinder. */
  hint?: string
  /** At the top: "Offline". */
  badge?: ReactNode
  /** Lies over the picture and hides viewfinder and hint: until the camera is ready, or when there is none. */
  cover?: ReactNode
  /** Round buttons within the thumb's reach: torch, shutter. */
  controls?: ReactNode
}

/**
 * What the camera sees, dark in both themes: fills its place inside a dark full-screen panel.
 *
 *   <FullScreenPanel isFlush isDark title="Scan Checkpoint" closeLabel="Close scanner" onClose={onClose}>
 *     <CameraFrame viewfinder="square" hint="Align QR Code in Frame" cover={isReady ? null : <LoadingState />}>
 *       <video ref={video} muted playsInline />
 *     </CameraFrame>
 *   </FullScreenPanel>
 */
export function CameraFrame({ children, viewfinder, hint, badge, cover, controls }: CameraFrameProps) {
  return (
    <div className="dark relative flex size-full min-h-72 flex-col items-center justify-center overflow-hidden bg-night text-foreground">
      <div className="absolute inset-0 *:size-full *:object-cover">{children}</div>
      {!cover && viewfinder && (
        // Its shadow dims all that lies outside.
        <div
          aria-hidden
          className={classNames(
            'relative rounded-3xl shadow-[0_0_0_100vmax_rgb(2_6_23/0.55)]',
            VIEWFINDERS[viewfinder],
          )}
        >
          {CORNERS.map((corner) => (
            <span key={corner} className={classNames('absolute size-12 border-cyan', corner)} />
          ))}
        </div>
      )}
      {!cover && hint && (
        <p className="relative mt-6 short:mt-3 rounded-full bg-night/70 px-4 py-2 text-center text-sm font-semibold">
          {hint}
        </p>
      )}
      {cover && <div className="absolute inset-0 grid place-items-center bg-night/90 p-6 text-center">{cover}</div>}
      {badge && <div className="absolute inset-x-4 top-4 flex justify-center">{badge}</div>}
      {controls && (
        <div className="absolute inset-x-4 bottom-[max(1.25rem,var(--spacing-safe-bottom))] flex items-center justify-center gap-6 short:inset-y-0 short:right-4 short:left-auto short:flex-col">
          {controls}
        </div>
      )}
    </div>
  )
}
