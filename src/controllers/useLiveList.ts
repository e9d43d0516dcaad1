import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { MINUTE_MS } from '../config/constants'
import { type TableWatch, watchTable } from '../services/backend/tableChanges'
import { isBackendConfigured } from '../services/backendClient'
import type { RowChange } from '../types/rowChange'
import type { Load } from './useLoad'
import { usePageVisibility } from './usePageVisibility'

/** What no message has told is learned after this at the latest. */
const REFRESH_MS = 5 * MINUTE_MS
/** While no messages come, or the list could not be read. */
const RETRY_MS = MINUTE_MS
/** A thousand phones send their news one by one: the screen changes twice a second at most. */
const GATHERING_MS = 500
const CONNECTING_MS = 10_000

type Rows = Pick<TableWatch<object>, 'channelName' | 'table' | 'filter'>

/** The agency's rows of these tables; none until the agency is known. */
export function ofAgency(organizationId: string | undefined, channelName: string, table: Rows['table']): Rows | null {
  return organizationId ? { channelName, table, filter: `organization_id=eq.${organizationId}` } : null
}

interface LiveList<Row extends object> {
  list: Pick<Load<unknown>, 'status' | 'error' | 'isReloading' | 'reload'>
  /** Reads again, where more than the list hangs on these rows. */
  reload?: () => unknown
  /** Carries changes into the list, in their order. Of a deleted row only the key is known, and it may be anybody's. */
  receive: (changes: RowChange<Row>[]) => void
}

/**
 * Keeps a list as it is in the backend for as long as its page is in view: changes of its rows come by themselves, and it
 * is read again after each gap in which none could. The first time the screen reads it itself. Null while there is nothing
 * to follow.
 */
export function useLiveList<Row extends object>(
  rows: Rows | null,
  { list, reload = list.reload, receive }: LiveList<Row>,
) {
  const isPageVisible = usePageVisibility()
  const [status, setStatus] = useState<'connecting' | 'connected' | 'error'>('connecting')
  const hasPaused = useRef(false)
  const tell = useEffectEvent(receive)

  const isReading = list.status === 'loading' || list.isReloading
  const isOutdated = useRef(false)
  const readAgain = useEffectEvent(() => {
    // On a weak line, one that began anew each time would never end.
    isOutdated.current = isReading
    if (!isReading) void reload()
  })
  useEffect(() => {
    if (!isReading && isOutdated.current) readAgain()
  }, [isReading])

  const source = rows && isBackendConfigured() && JSON.stringify([rows.channelName, rows.table, rows.filter])
  useEffect(() => {
    if (!source) return
    if (!isPageVisible) {
      hasPaused.current = true
      return
    }
    if (hasPaused.current) readAgain()
    hasPaused.current = false

    let gathered: RowChange<Row>[] = []
    let gathering: ReturnType<typeof setTimeout> | undefined
    function flush() {
      const changes = gathered
      gathered = []
      gathering = undefined
      tell(changes)
    }
    function loseConnection() {
      isLost = true
      setStatus('error')
      // Shows what has happened until now, or that it can't be known.
      readAgain()
    }

    let isLost = false
    setStatus('connecting')
    const connecting = setTimeout(loseConnection, CONNECTING_MS)
    const [channelName, table, filter] = JSON.parse(source)
    const stopWatching = watchTable<Row>({
      channelName,
      table,
      filter: filter ?? undefined,
      onChange(change) {
        if (!change) return readAgain()
        gathered.push(change)
        gathering ??= setTimeout(flush, GATHERING_MS)
      },
      onStatus(joined) {
        clearTimeout(connecting)
        if (joined === 'SUBSCRIBED') {
          isLost = false
          setStatus('connected')
        } else if (!isLost) loseConnection()
      },
    })
    return () => {
      clearTimeout(connecting)
      clearTimeout(gathering)
      stopWatching()
    }
  }, [source, isPageVisible])

  const refresh = useEffectEvent(() => void reload())
  const refreshMs = status === 'error' || list.error ? RETRY_MS : REFRESH_MS
  useEffect(() => {
    if (!source || !isPageVisible) return
    const timer = setInterval(() => refresh(), refreshMs)
    return () => clearInterval(timer)
  }, [source, isPageVisible, refreshMs])

  return { status, isPageVisible, refreshMs }
}
