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
  /** Carries a change made here or heard from elsewhere into the loaded data. */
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
  const isAsking = useRef(false)

  const reload = useCallback(async () => {
    const request = ++newestRequest.current
    const finish = (next: (previous: Answer<T>) => Answer<T>) => {
      if (request !== newestRequest.current) return
      isAsking.current = false
      setState(({ answer }) => ({ ask, answer: next(answer), isReloading: false }))
    }

    isAsking.current = true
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
      const data = await ask()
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

  const updateData = useCallback(
    (update: (data: T) => T) => {
      setState((previous) => {
        const { answer } = previous
        return answer.status === 'loaded' ? { ...previous, answer: { ...answer, data: update(answer.data) } } : previous
      })
      // An answer on its way was asked for before this change and would undo it.
      if (isAsking.current) void reload()
    },
    [reload],
  )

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
