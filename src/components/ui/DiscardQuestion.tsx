import { Button } from './Button'

/** In place of a form's buttons, before what was typed is thrown away. */
export function DiscardQuestion({ onKeep, onDiscard }: { onKeep: () => void; onDiscard: () => void }) {
  return (
    <>
      <p role="alert" className="self-center text-sm font-medium max-sm:w-full sm:flex-1">
        Discard what you entered?
      </p>
      <Button variant="ghost" autoFocus onClick={onKeep}>
        Keep Editing
      </Button>
      <Button variant="destructive" onClick={onDiscard}>
        Discard
      </Button>
    </>
  )
}
