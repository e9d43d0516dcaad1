import type { ReactNode } from 'react'
import { GuidedTour } from '../shell/tour/GuidedTour'
import { type TourStep, TourStepBody } from '../shell/tour/tourStep'

export const PATROL_TOUR_STEPS: TourStep[] = [
  {
    target: 'body',
    placement: 'center',
    content: (
      <TourStepBody label="Patrol Guide" title="Welcome to your Patrol">
        I'm <strong>Tarvoxen AI</strong>. This quick tour shows the real controls you'll use on shift so you can check
        in, scan checkpoints, document evidence, and close out cleanly.
        <span className="mt-2 block text-xs">Estimated time: 30 seconds</span>
      </TourStepBody>
    ),
  },
  describe(
    'tour-log-note',
    'top',
    'Dictate or Type a Note',
    'Tap the center mic to dictate a patrol note. Hold it to open the text note form if you need to type instead. Either way, your note is saved directly into the shift timeline.',
  ),
  describe(
    'tour-checkin-button',
    'top',
    'Location Check-In',
    <>
      Use <strong>Check In</strong> to log your live GPS position at the site. This is the fast way to prove presence
      when you are not scanning a checkpoint.
    </>,
  ),
  describe(
    'tour-scanner-button',
    'top',
    'Scan Checkpoints',
    <>
      Tap <strong>Scan</strong> for QR, NFC, or GPS checkpoint verification. This is how you confirm patrol rounds
      against the checkpoint setup for the site.
    </>,
  ),
  describe(
    'tour-camera-button',
    'top',
    'Capture Photo Evidence',
    <>
      Use <strong>Photo</strong> to document site conditions, hazards, or incident evidence. Photos are timestamped and
      added to the log with AI assistance.
    </>,
  ),
  describe(
    'tour-patrol-button',
    'top',
    'Patrol Timer',
    <>
      Tap <strong>Patrol</strong> to start a patrol segment and track time on route. When the route leg is done, tap it
      again to close that patrol segment.
    </>,
  ),
  describe(
    'tour-report-button',
    'bottom',
    'Incident Reports',
    'Use this button for anything that needs escalation, including safety issues, access problems, maintenance concerns, or security incidents.',
  ),
  describe(
    'tour-end-shift',
    'bottom',
    'End Shift and Submit',
    <>
      When the shift is finished, tap <strong>End Shift</strong> to review the summary, submit your report, and stop
      live tracking cleanly.
    </>,
  ),
]

function describe(id: string, placement: TourStep['placement'], title: string, text: ReactNode): TourStep {
  return { target: `#${id}`, placement, content: <TourStepBody title={title}>{text}</TourStepBody> }
}

/** Leads a new officer through the controls of the patrol screen. */
export function PatrolTour({ run, onComplete }: { run: boolean; onComplete: () => void }) {
  return <GuidedTour steps={PATROL_TOUR_STEPS} run={run} onComplete={onComplete} isScrollLocked />
}
