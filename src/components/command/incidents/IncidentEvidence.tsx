import { Film, LoaderCircle } from 'lucide-react'
import { useState } from 'react'
import { countOf } from '../../../utils/countOf'
import { Lightbox } from '../../ui/Lightbox'
import { MediaStrip, MediaTile } from '../../ui/MediaStrip'
import { Picture, Unavailable } from '../../ui/Picture'
import { type EvidenceItem, useIncidentEvidence } from './useIncidentEvidence'

const LABELS = { close: 'Close lightbox', previous: 'Previous', next: 'Next' }

/** Photos and videos of an incident, and the viewer over everything else. */
export function IncidentEvidence({ photos, videos }: { photos: string[]; videos: string[] }) {
  const { items, previews, isLoading, renew } = useIncidentEvidence(photos, videos)
  const [position, setPosition] = useState<number | null>(null)
  const opened = position === null ? undefined : items[position]
  const summary = [count(photos, 'photo'), count(videos, 'video')].filter(Boolean).join(', ')

  function open(index: number) {
    setPosition(index)
    // At a desk, an incident stays open for longer than its addresses are valid.
    void renew()
  }

  return (
    <div>
      <h3 className="mb-2 text-label text-muted-foreground uppercase">Evidence ({summary})</h3>
      {isLoading ? (
        <p className="flex h-20 items-center gap-2 text-muted-foreground">
          <LoaderCircle className="size-4 animate-spin" />
          Loading evidence...
        </p>
      ) : (
        <MediaStrip label="Evidence" className="*:w-32!">
          {items.map((item, index) => (
            <EvidenceTile
              // biome-ignore lint/suspicious/noArrayIndexKey: one file may be named twice.
              key={index}
              item={item}
              number={index + 1}
              previews={previews}
              onOpen={() => open(index)}
            />
          ))}
        </MediaStrip>
      )}
      {opened?.url && position !== null && (
        <EvidenceViewer
          item={opened}
          preview={previews.get(opened.url)}
          position={position}
          items={items}
          onMove={setPosition}
        />
      )}
    </div>
  )
}

interface EvidenceTileProps {
  item: EvidenceItem
  number: number
  previews: Map<string, string>
  onOpen: () => void
}

function EvidenceTile({ item: { url, type }, number, previews, onOpen }: EvidenceTileProps) {
  const isVideo = type === 'video'
  if (!url) {
    return (
      <li className="aspect-square overflow-hidden rounded-xl border">
        <Unavailable isVideo={isVideo} />
      </li>
    )
  }
  const picture = isVideo ? previews.get(url) : url
  const alt = isVideo ? `Video preview ${number}` : `Evidence ${number}`
  return (
    <MediaTile label={alt} isVideo={isVideo} badge={isVideo && 'Video'} onOpen={onOpen}>
      {picture && <Picture src={picture} alt={alt} loading="lazy" />}
    </MediaTile>
  )
}

interface EvidenceViewerProps {
  item: EvidenceItem
  preview?: string
  position: number
  items: EvidenceItem[]
  onMove: (position: number | null) => void
}

function EvidenceViewer({ item, preview, position, items, onMove }: EvidenceViewerProps) {
  // Items that cannot be had are passed over.
  const previous = items.findLastIndex(({ url }, index) => url && index < position)
  const next = items.findIndex(({ url }, index) => url && index > position)
  return (
    <Lightbox
      subject="evidence"
      labels={LABELS}
      onClose={() => onMove(null)}
      onPrevious={previous >= 0 ? () => onMove(previous) : undefined}
      onNext={next >= 0 ? () => onMove(next) : undefined}
      caption={
        <span className="flex items-center gap-2 font-mono text-xs">
          {item.type === 'video' && <Film aria-label="Video" className="size-3.5" />}
          {position + 1} / {items.length}
        </span>
      }
    >
      {item.type === 'video' ? (
        <VideoPlayer key={item.url} url={item.url ?? ''} preview={preview} />
      ) : (
        <Picture
          src={item.url ?? ''}
          alt={`Evidence ${position + 1}`}
          className="max-h-[85dvh] min-h-0 max-w-full rounded-lg object-contain"
        />
      )}
    </Lightbox>
  )
}

function VideoPlayer({ url, preview }: { url: string; preview?: string }) {
  const [isReady, setIsReady] = useState(false)
  return (
    <div className="relative grid min-h-60 w-full max-w-4xl place-items-center overflow-hidden rounded-lg">
      {preview && (
        <img src={preview} alt="" className="absolute inset-0 size-full scale-110 object-cover opacity-40 blur-2xl" />
      )}
      {/* biome-ignore lint/a11y/useMediaCaption: officers' clips come without captions. */}
      <video
        src={url}
        poster={preview}
        controls
        autoPlay
        playsInline
        preload="auto"
        // iPhones load nothing more before a press on the controls.
        onLoadedMetadata={() => setIsReady(true)}
        onError={() => setIsReady(true)}
        className="relative max-h-[80dvh] max-w-full"
      />
      {!preview && !isReady && (
        <div className="absolute inset-0 grid place-content-center justify-items-center gap-2 bg-night/80 text-center">
          <LoaderCircle className="size-6 animate-spin" />
          <p className="font-semibold">Loading Video</p>
          <p className="text-sm text-muted-foreground">Preparing playback in Tarvoxen Quarn</p>
        </div>
      )}
    </div>
  )
}

function count(paths: string[], word: string): string {
  return paths.length > 0 ? countOf(paths.length, word) : ''
}
