import { type DependencyList, useEffect, useState } from 'react'
import { type TableWatch, watchTable } from '../services/backend/tableChanges'
import { type Load, useLoad } from './useLoad'

/** A save writes several rows: their changes arrive one after another and ask once. */
const GATHERING_MS = 300

export type LiveSource = Pick<TableWatch<Record<string, unknown>>, 'channelName' | 'table' | 'event' | 'filter'>

/**
 * `useLoad` that asks again whenever one of the rows changes, also after a break in the connection. Without a source
 * it only loads.
 *
 *   const reports = useLiveLoad(() => fetchShiftReports(id), [id], {
 *     channelName: `reports:${id}`, table: 'shift_reports', filter: `organization_id=eq.${id}`,
 *   })
 */
export function useLiveLoad<T>(
  load: () => Promise<T>,
  inputs: DependencyList,
  source: LiveSource | null,
): Load<T> & { isLive: boolean } {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the caller names the inputs, and its lint checks them.
  const loaded = useLoad(load, inputs)
  const { reload } = loaded
  const [isLive, setIsLive] = useState(false)
  // Callers write the source in place: its content decides, not its identity.
  const sourceKey = source && JSON.stringify(source)

  useEffect(() => {
    if (!sourceKey) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const stopWatching = watchTable({
      ...(JSON.parse(sourceKey) as LiveSource),
      onChange() {
        clearTimeout(timer)
        timer = setTimeout(() => void reload(), GATHERING_MS)
      },
      onStatus: (status) => setIsLive(status === 'SUBSCRIBED'),
    })
    return () => {
      clearTimeout(timer)
      stopWatching()
      setIsLive(false)
    }
  }, [sourceKey, reload])

  return { ...loaded, isLive }
}
