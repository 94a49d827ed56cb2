import { useCallback, useEffect, useRef, useState } from 'react'
import { useRetryOnline } from '../network/network-return'
import { useLatest } from './use-latest'
import { useReason } from './use-reason'

type Known<T> =
  | { status: 'unknown'; data: undefined; error: null }
  | { status: 'failed'; data: undefined; error: string }
  /** With an error when the newest reload failed and `data` is what an earlier one brought. */
  | { status: 'ready'; data: T; error: string | null }

export type Loaded<T> = Known<T> & {
  loading: boolean
  /** Asks again, and keeps what is shown until the answer comes. */
  reload: () => Promise<void>
  /** Shows what is known already, such as the answer of a change; requests under way are dropped. */
  setData: (data: T) => void
  /** The same, made of the newest data: for answers that may come in any order. */
  update: (change: (data: T) => T) => void
}

const UNKNOWN = { status: 'unknown', data: undefined, error: null } as const

/**
 * Loads what `key` names: at first, whenever the key changes, and, after a failure, when the network is
 * back. The newest request wins. An empty answer is `ready` like any other. A null key loads nothing.
 */
export function useLoad<T>(
  key: string | null,
  load: (signal: AbortSignal) => Promise<T>,
): Loaded<T> {
  const [shown, setShown] = useState<{ key: string | null; known: Known<T>; loading: boolean }>({
    key,
    known: UNKNOWN,
    loading: key !== null,
  })
  const latestKey = useLatest(key)
  const latestLoad = useLatest(load)
  const reasonOf = useReason()
  const request = useRef<AbortController>(undefined)

  /** Whoever began something under an earlier key must not disturb what is loaded now. */
  const isOutdated = useCallback(() => latestKey.current !== key, [key, latestKey])

  const reload = useCallback(async () => {
    if (isOutdated()) return
    request.current?.abort()
    if (key === null) {
      setShown({ key, known: UNKNOWN, loading: false })
      return
    }
    const current = new AbortController()
    request.current = current

    const keepKnown = (loading: boolean, next: (known: Known<T>) => Known<T>) =>
      setShown((before) => ({
        key,
        known: next(before.key === key ? before.known : UNKNOWN),
        loading,
      }))

    keepKnown(true, (known) => known)
    try {
      const data = await latestLoad.current(current.signal)
      if (!current.signal.aborted) keepKnown(false, () => ({ status: 'ready', data, error: null }))
    } catch (reason) {
      if (current.signal.aborted) return
      const error = reasonOf(reason)
      keepKnown(false, (known) =>
        known.status === 'ready'
          ? { ...known, error }
          : { status: 'failed', data: undefined, error },
      )
    }
  }, [key, isOutdated, latestLoad, reasonOf])

  const setData = useCallback(
    (data: T) => {
      if (isOutdated()) return
      request.current?.abort()
      setShown({ key, known: { status: 'ready', data, error: null }, loading: false })
    },
    [key, isOutdated],
  )

  const update = useCallback(
    (change: (data: T) => T) => {
      if (isOutdated()) return
      request.current?.abort()
      setShown((before) =>
        before.key === key && before.known.status === 'ready'
          ? {
              key,
              known: { status: 'ready', data: change(before.known.data), error: null },
              loading: false,
            }
          : before,
      )
    },
    [key, isOutdated],
  )

  useEffect(() => {
    void reload()
    return () => request.current?.abort()
  }, [reload])

  const { known, loading } = shown.key === key ? shown : { known: UNKNOWN, loading: key !== null }
  useRetryOnline(known.error !== null, reload)
  return { ...known, loading, reload, setData, update }
}
