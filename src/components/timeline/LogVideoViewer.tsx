import { LoaderCircle, VideoOff } from 'lucide-react'
import { useState } from 'react'
import { classNames } from '../../utils/classNames'
import { Lightbox } from '../ui/Lightbox'

interface LogVideoViewerProps {
  src: string
  posterSrc?: string | null
  onClose: () => void
}

export function LogVideoViewer({ src, posterSrc, onClose }: LogVideoViewerProps) {
  return (
    <Lightbox subject="video" onClose={onClose}>
      <Player key={src} src={src} posterSrc={posterSrc} />
    </Lightbox>
  )
}

function Player({ src, posterSrc }: Omit<LogVideoViewerProps, 'onClose'>) {
  const [state, setState] = useState<'loading' | 'ready' | 'failed'>('loading')

  if (state === 'failed') {
    return (
      <div role="alert" className="max-w-sm text-center">
        <VideoOff className="mx-auto mb-3 size-8 text-muted-foreground" />
        <h2 className="font-semibold">Video unavailable</h2>
        <p className="mt-1 text-sm text-muted-foreground">
          This clip could not be prepared for playback. Close and try again.
        </p>
      </div>
    )
  }
  return (
    <div className="relative grid min-h-48 w-full max-w-4xl place-items-center overflow-hidden rounded-lg">
      {/* biome-ignore lint/a11y/useMediaCaption: officers' clips have none. */}
      <video
        src={src}
        poster={posterSrc ?? undefined}
        preload="auto"
        playsInline
        controls={state === 'ready'}
        // Some devices refuse to start by themselves, and load nothing more before a press on the controls.
        autoPlay
        onLoadedMetadata={() => setState('ready')}
        onError={() => setState('failed')}
        className={classNames('max-h-[75dvh] max-w-full', state === 'loading' && 'invisible')}
      />
      {state === 'loading' && (
        <div role="status" className="absolute inset-0 grid place-items-center text-center">
          {posterSrc && (
            <img src={posterSrc} alt="" className="absolute inset-0 size-full object-cover opacity-40 blur-md" />
          )}
          <div className="relative">
            <LoaderCircle className="mx-auto mb-3 size-7 animate-spin" />
            <h2 className="font-semibold">Loading Video</h2>
            <p className="text-sm text-muted-foreground">Preparing playback in Tarvoxen Quarn</p>
          </div>
        </div>
      )}
    </div>
  )
}
