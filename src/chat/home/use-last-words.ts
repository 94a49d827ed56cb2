import { type RefObject, useEffect, useRef } from 'react'
import { useClient } from '@/client/ClientProvider'
import type { SessionSummary } from '@/client/sessions/session-records'

const PAUSE_MS = 100

/**
 * Asks for what was said last in the chats on screen. The rows are list items with the id of their
 * chat as `data-session-id`, drawn by the browser only while they are in sight.
 */
export function useLastWords(list: RefObject<HTMLElement | null>, sessions: SessionSummary[]) {
  const client = useClient()
  const inSight = useRef(new Set<string>())

  useEffect(() => {
    const element = list.current
    if (!element) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const follow = (event: Event) => {
      const { target, skipped } = event as ContentVisibilityAutoStateChangeEvent
      const id = target instanceof HTMLElement ? target.dataset.sessionId : undefined
      if (!id) return
      if (skipped) inSight.current.delete(id)
      else inSight.current.add(id)
      clearTimeout(timer)
      timer = setTimeout(() => void client.loadLastWords(inSight.current), PAUSE_MS)
    }
    element.addEventListener('contentvisibilityautostatechange', follow)
    return () => {
      clearTimeout(timer)
      element.removeEventListener('contentvisibilityautostatechange', follow)
    }
  }, [client, list])

  // biome-ignore lint/correctness/useExhaustiveDependencies: something new may have been said
  useEffect(() => void client.loadLastWords(inSight.current), [client, sessions])
}
