import { type DependencyList, useCallback, useEffect, useRef, useState } from 'react'

type Answer<T> =
  | { status: 'loading'; data?: undefined; error?: undefined }
  | { status: 'failed'; data?: undefined; error: unknown }
  /** An `error` here is that of a later reload: the older data stay on screen. */
  | { status: 'loaded'; data: T; error?: unknown; isOld?: boolean }

export type Load<T> = Answer<T> & {
  isReloading: boolean
  /** Asks again; data already there stay until the new answer. */
  reload: () => Promise<void>
  /**
   * Carries a change made here or heard from elsewhere into the loaded data, and into an answer on its way, which may
   * know it or not: the second time it must change nothing more.
   */
  updateData: (update: (data: T) => T) => void
}

/**
 * Loads what a screen shows, again whenever one of the inputs changes. An answer to older inputs is dropped.
 *
 *   const sites = useLoad(() => fetchSites(organizationId), [organizationId])
 *   if (sites.status === 'loading') return <LoadingState />
 *   if (sites.status === 'failed') return <FailedState error={sites.error} onRetry={sites.reload} />
 *
 * `old` data are shown until the first answer, be it a failure.
 */
export function useLoad<T>(load: () => Promise<T>, inputs: DependencyList, old?: T): Load<T> {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the caller names the inputs, and its lint checks them.
  const ask = useCallback(load, inputs)
  const [state, setState] = useState<{ ask: typeof ask; answer: Answer<T>; isReloading: boolean }>({
    ask,
    answer: old === undefined ? LOADING : { status: 'loaded', data: old, isOld: true },
    isReloading: old !== undefined,
  })
  const newestRequest = useRef(0)
  /** Changes since the request under way was sent. */
  const changes = useRef<((data: T) => T)[] | null>(null)

  const reload = useCallback(async () => {
    const request = ++newestRequest.current
    const finish = (next: (previous: Answer<T>) => Answer<T>) => {
      if (request !== newestRequest.current) return
      changes.current = null
      setState(({ answer }) => ({ ask, answer: next(answer), isReloading: false }))
    }

    const changesSince: ((data: T) => T)[] = []
    changes.current = changesSince
    setState((previous) => {
      if (previous.ask !== ask || previous.answer.status === 'failed') {
        return { ask, answer: LOADING, isReloading: false }
      }
      // The first request changes nothing: the screen need not be drawn again for it.
      return previous.answer.status === 'loaded' && !previous.isReloading
        ? { ...previous, isReloading: true }
        : previous
    })
    try {
      const answer: T = await ask()
      const data = changesSince.reduce((known, update) => update(known), answer)
      finish(() => ({ status: 'loaded', data }))
    } catch (error) {
      finish((previous) =>
        previous.status === 'loaded' && !previous.isOld ? { ...previous, error } : { status: 'failed', error },
      )
    }
  }, [ask])

  useEffect(() => {
    void reload()
    return () => {
      newestRequest.current++
    }
  }, [reload])

  const updateData = useCallback((update: (data: T) => T) => {
    changes.current?.push(update)
    setState((previous) => {
      const { answer } = previous
      if (answer.status !== 'loaded') return previous
      const data = update(answer.data)
      return data === answer.data ? previous : { ...previous, answer: { ...answer, data } }
    })
  }, [])

  // Between a change of inputs and its request, the state still belongs to the older inputs.
  const isCurrent = state.ask === ask
  return {
    ...(isCurrent ? state.answer : LOADING),
    isReloading: isCurrent && state.isReloading,
    reload,
    updateData,
  }
}

const LOADING = { status: 'loading' } as const
