import { Images } from 'lucide-react'
import { memo, useState } from 'react'
import type { ReportMediaItem } from '../../types/reportMedia'
import { classNames } from '../../utils/classNames'
import { countOf } from '../../utils/countOf'
import { MediaThumbnail } from './MediaThumbnail'
import { LightboxModal } from './ReportMediaViewer'
import { SectionCard } from './SectionCard'

interface MediaGalleryProps {
  media?: ReportMediaItem[]
  /** For use inside another card. */
  inline?: boolean
}

export const MediaGallery = memo(function MediaGallery({ media = [], inline = false }: MediaGalleryProps) {
  const [selected, setSelected] = useState<number | null>(null)
  if (media.length === 0) return null

  const grid = (
    <div
      className={classNames(
        'grid gap-2 sm:gap-3',
        inline ? 'mt-5 grid-cols-3 border-t pt-5 print:grid-cols-5' : 'grid-cols-2 sm:grid-cols-3 md:grid-cols-4',
      )}
    >
      {media.map((item, i) => (
        <figure key={item.id} className="min-w-0 print:break-inside-avoid">
          <MediaThumbnail
            item={item}
            fallbackLabel={`Photo ${i + 1}`}
            onOpen={() => setSelected(i)}
            className={classNames('w-full', inline ? 'aspect-4/3' : 'aspect-square')}
          />
          {/* An incident's own words stand above its pictures. */}
          {!inline && item.caption && <figcaption className="mt-1 text-sm wrap-anywhere">{item.caption}</figcaption>}
        </figure>
      ))}
    </div>
  )
  return (
    <>
      {inline ? (
        grid
      ) : (
        <SectionCard title="Media & Evidence" icon={Images} collapsible>
          {grid}
          <p className="mt-4 text-sm text-muted-foreground">
            {countOf(media.length, 'item')}
            <span className="print:hidden">
              {' '}
              • Click to {media.some(({ isVideo }) => isVideo) ? 'view' : 'enlarge'}
            </span>
          </p>
        </SectionCard>
      )}
      <LightboxModal
        media={media}
        selectedIndex={selected}
        onClose={() => setSelected(null)}
        onNavigate={setSelected}
      />
    </>
  )
})
