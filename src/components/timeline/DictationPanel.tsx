import { LoaderCircle, Mic } from 'lucide-react'
import type { User } from '../../types/user'
import { MotionDiv } from '../ui/MotionDiv'
import { OfficerPicture } from './OfficerPicture'

const FROM_BELOW = { initial: { opacity: 0, y: 20 }, animate: { opacity: 1, y: 0 } }

/** The note as it is being spoken. */
export function DictationPanel({ user, transcript }: { user: Pick<User, 'name' | 'avatar'>; transcript: string }) {
  return (
    <MotionDiv
      {...FROM_BELOW}
      className="sticky bottom-0 mt-2.5 rounded-xl border border-destructive/40 bg-raised p-3 text-sm shadow-raised"
    >
      <p className="flex items-center gap-2.5 font-semibold">
        {user.avatar ? (
          <OfficerPicture name={user.name} avatar={user.avatar} />
        ) : (
          <span className="grid size-8 place-items-center rounded-full border text-destructive">
            <Mic className="size-4" />
          </span>
        )}
        Dictating Note...
        <span className="ml-auto size-2 animate-pulse rounded-full bg-destructive motion-reduce:animate-none" />
      </p>
      <p aria-live="polite" className="mt-2">
        {transcript || (
          <span className="flex items-center gap-2 text-muted-foreground">
            <LoaderCircle className="size-4 animate-spin" />
            Listening to your voice...
          </span>
        )}
      </p>
    </MotionDiv>
  )
}
