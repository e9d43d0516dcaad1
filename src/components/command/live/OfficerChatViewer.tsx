import { Image, LoaderCircle, MessageSquare, RotateCw } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useLiveList } from '../../../controllers/useLiveList'
import { useLoad } from '../../../controllers/useLoad'
import { fetchOfficerChat, isChatEntry, type OfficerChatRow } from '../../../services/liveOperationsService'
import { getChatImageUrls } from '../../../services/storageService'
import { LogEntryType } from '../../../types/log'
import type { RowChange } from '../../../types/rowChange'
import { classNames } from '../../../utils/classNames'
import { followRow } from '../../../utils/followRow'
import { describePhonePlace } from '../../../utils/phonePlace'
import { CLOCK } from '../../../utils/timeOfDay'
import { toTexts } from '../../../utils/toTexts'
import { PendingFiles } from '../../media/PendingFiles'
import { SecureVideoThumbnail } from '../../reports/shift/SecureVideoThumbnail'
import { Button } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'
import { EmptyState } from '../../ui/EmptyState'
import { LoadingState } from '../../ui/LoadingState'
import { MediaStrip } from '../../ui/MediaStrip'
import { Notice } from '../../ui/Notice'
import { Picture } from '../../ui/Picture'

const MAX_INLINE_IMAGES = 5

interface OfficerChatViewerProps {
  isOpen: boolean
  onClose: () => void
  officerId: string
  officerName: string
  siteId?: string
  /** Milliseconds: what was said before stays out. */
  shiftStartTime?: number
}

/** An officer's conversation with the assistant, to be followed but not joined. */
export function OfficerChatViewer({ isOpen, onClose, officerName, ...source }: OfficerChatViewerProps) {
  return (
    <Dialog
      isOpen={isOpen}
      onClose={onClose}
      size="lg"
      title={`${officerName}'s Chat`}
      description={
        <span className="flex items-center gap-2">
          <span aria-hidden className="size-2 animate-pulse rounded-full bg-success" />
          Live View (Read-Only)
        </span>
      }
      closeLabel="Close chat viewer"
      footer={
        <p className="w-full text-center text-sm text-muted-foreground">Read-only mode - Admin cannot send messages</p>
      }
    >
      <Chat officerName={officerName} {...source} />
    </Dialog>
  )
}

function Chat({ officerId, officerName, siteId, shiftStartTime }: Omit<OfficerChatViewerProps, 'isOpen' | 'onClose'>) {
  const chat = useLoad(() => fetchOfficerChat(officerId, siteId, shiftStartTime), [officerId, siteId, shiftStartTime])
  const { data: messages, reload, updateData } = chat
  const end = useRef<HTMLDivElement>(null)

  useLiveList<OfficerChatRow>(
    { channelName: `officer_chat_${officerId}`, table: 'log_entries', filter: `user_id=eq.${officerId}` },
    {
      list: chat,
      receive: (changes) => updateData((shown) => changes.reduce(followLine, shown)),
    },
  )

  // biome-ignore lint/correctness/useExhaustiveDependencies: each new line is brought into view.
  useEffect(() => {
    end.current?.scrollIntoView({ behavior: 'smooth' })
  }, [messages])

  if (chat.status === 'loading') return <LoadingState label="Loading chat history..." />
  const failure = Boolean(chat.error) && (
    <Notice
      tone="destructive"
      action={
        <Button size="sm" isBusy={chat.isReloading} onClick={() => void reload()}>
          Try again
        </Button>
      }
    >
      Failed to load chat history
    </Notice>
  )
  if (chat.status === 'failed') return failure
  return (
    <div className="flex flex-col gap-4">
      {failure}
      <Button size="sm" icon={RotateCw} isBusy={chat.isReloading} className="self-end" onClick={() => void reload()}>
        Refresh
      </Button>
      {chat.data.length === 0 ? (
        <EmptyState
          icon={MessageSquare}
          title="No chat messages yet"
          description="Messages will appear here in realtime"
        />
      ) : (
        chat.data.map((message) => <Message key={message.id} message={message} officerName={officerName} />)
      )}
      <div ref={end} />
    </div>
  )
}

/** One that changes without being listed was said before this shift. */
function followLine(shown: OfficerChatRow[], change: RowChange<OfficerChatRow>): OfficerChatRow[] {
  return followRow(shown, change, (row, known, isNew) => ((known || isNew) && isChatEntry(row) ? row : null))
}

function Message({ message, officerName }: { message: OfficerChatRow; officerName: string }) {
  const content = message.content ?? ''
  const isAssistant = message.type === LogEntryType.CHAT && /^(AI|Supervisor):/.test(content)
  const phonePlace = describePhonePlace(message.metadata)
  return (
    <div className={classNames('flex max-w-[85%] flex-col items-start gap-1', !isAssistant && 'items-end! self-end')}>
      <p className="text-xs text-muted-foreground">
        <span className="font-semibold text-foreground">{isAssistant ? 'AI Assistant' : officerName}</span>{' '}
        <time className="font-mono">{CLOCK.format(Date.parse(message.timestamp))}</time>
      </p>
      <div
        className={classNames(
          'rounded-2xl px-4 py-2.5 text-sm whitespace-pre-wrap wrap-anywhere',
          isAssistant ? 'border bg-card' : 'bg-primary/15',
        )}
      >
        {message.type === LogEntryType.IMAGE && <Files metadata={message.metadata ?? {}} />}
        {content.replace(/^AI:\s*/, '')}
        {phonePlace && ` (${phonePlace})`}
      </div>
    </div>
  )
}

function Files({ metadata }: { metadata: Record<string, unknown> }) {
  const videos = toTexts(metadata.videoStoragePaths)
  return (
    <>
      <Pictures metadata={metadata} />
      {videos.length > 0 && (
        <MediaStrip label="Videos" className="mb-2 *:w-48!">
          {videos.map((path, index) => (
            <SecureVideoThumbnail key={path} bucket="chat_media" storagePath={path} index={index} />
          ))}
        </MediaStrip>
      )}
      {Boolean(metadata.isUploadPending) && <PendingFiles />}
    </>
  )
}

function Pictures({ metadata }: { metadata: Record<string, unknown> }) {
  const paths = toTexts(metadata.storagePaths ?? metadata.storagePath)
  const pathKey = JSON.stringify(paths)
  const urls = useLoad(() => getChatImageUrls(JSON.parse(pathKey)), [pathKey])
  const inline = toTexts(metadata.images).slice(0, MAX_INLINE_IMAGES)
  const look = 'max-h-[150px] max-w-[200px] rounded-lg border object-cover'

  if (paths.length > 0 && urls.status === 'loading') {
    return (
      <span className="mb-2 grid h-24 w-32 place-items-center rounded-lg bg-muted">
        <LoaderCircle className="size-5 animate-spin" />
      </span>
    )
  }
  if (urls.data?.length) {
    return (
      <span className="mb-2 flex flex-wrap gap-2">
        {urls.data.map((url, index) => (
          <a key={url} href={url} target="_blank" rel="noreferrer">
            <Picture src={url} alt={nameImage(index)} className={look} />
          </a>
        ))}
      </span>
    )
  }
  if (inline.length > 0) {
    return (
      <span className="mb-2 flex flex-wrap gap-2">
        {inline.map((source, index) => (
          <Picture key={source} src={source} alt={nameImage(index)} className={look} />
        ))}
      </span>
    )
  }
  const count = Number(metadata.imageCount ?? 1)
  if (count === 0 || metadata.isUploadPending) return null
  return (
    <span className="mb-2 flex items-center gap-2 text-muted-foreground">
      <Image className="size-4" />
      {count} image(s) attached
    </span>
  )
}

/** All that is known of it. */
function nameImage(index: number): string {
  return `Image ${index + 1}`
}
