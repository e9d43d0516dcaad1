import { useEffect, useState } from 'react'
import { prefetchSecureImages } from '../../../services/media/secureImageUrls'
import type { GuardCard } from '../../../types/user'
import { isStoragePath } from '../../../utils/storedPictures'
import { CardPicture } from '../../media/CardPicture'
import { Lightbox } from '../../ui/Lightbox'

const SIDES = [
  { id: 'front', label: 'Front', field: 'frontImage' },
  { id: 'back', label: 'Back', field: 'backImage' },
] as const

/** Both sides of the card; a press shows one in full. */
export function CardImages({ card }: { card: GuardCard }) {
  const [shown, setShown] = useState<(typeof SIDES)[number] | null>(null)
  const { frontImage, backImage } = card

  useEffect(() => {
    prefetchSecureImages('guard_cards', [frontImage, backImage].filter(isStoragePath))
  }, [frontImage, backImage])

  return (
    <section>
      <h3 className="mb-1.5 text-sm font-medium">Card Images</h3>
      <div className="grid grid-cols-2 gap-3 text-sm">
        {SIDES.map((side) =>
          card[side.field] ? (
            <button
              key={side.id}
              type="button"
              onClick={() => setShown(side)}
              className="group relative aspect-[1.586] overflow-hidden rounded-xl border"
            >
              <CardPicture
                picture={card[side.field]}
                alt={`${side.label} of guard card`}
                className="size-full object-cover"
              />
              <span className="absolute bottom-1.5 left-1.5 rounded-md bg-night/80 px-2 py-0.5 font-medium text-white transition-opacity sm:pointer-fine:not-group-hover:opacity-0">
                {side.label}
              </span>
            </button>
          ) : (
            <p
              key={side.id}
              className="grid aspect-[1.586] place-items-center rounded-xl border border-dashed text-muted-foreground"
            >
              No {side.label}
            </p>
          ),
        )}
      </div>
      {shown && (
        <Lightbox
          subject="guard card"
          onClose={() => setShown(null)}
          caption={`${shown.label} — Tap anywhere to close`}
        >
          <button type="button" onClick={() => setShown(null)} className="min-h-0 w-full cursor-zoom-out">
            <CardPicture
              picture={card[shown.field]}
              alt={`${shown.id} of guard card`}
              className="mx-auto max-h-full w-full object-contain"
            />
          </button>
        </Lightbox>
      )}
    </section>
  )
}
