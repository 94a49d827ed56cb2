import { useCallback, useEffect, useMemo, useState } from 'react'
import { isCloudButlerSummary } from '@/api/orbels/cloud-orbel-records'
import type { MobileClient } from '@/client/mobile-client'
import { usePolling } from '@/foundation/async/use-polling'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { networkStatus } from '@/foundation/network/network-status'
import { useStore } from '@/foundation/state/store'
import { cloudOrbelErrorText } from '@/orbels/cloud-orbel-error-text'
import { onOrbelChange } from '@/orbels/orbel-changes'
import type { KnownOrbels } from '../state/chat-orbel'
import type { ChatScreenCore } from '../state/chat-screen-core'
import type { LocalChatScreenProps } from '../state/local-chat-screen-props'
import { readRosterCache, rosterCacheKey, writeRosterCache } from './roster-cache'

const REFRESH_MS = 60_000
/** Hundreds of chats that are new to the device arrive in many steps. */
const CHATS_ARRIVE_MS = 1000

export interface CloudRoster extends KnownOrbels {
  /** False until there are orbels to show, or it is certain why there are none. */
  loaded: boolean
  /** Why nothing could be loaded. */
  error: string | null
  /** Shows and keeps what an action brought. */
  take: (news: Partial<KnownOrbels>) => void
}

const NOTHING = { orbels: [], butler: null, loaded: false, error: null }

type ShownRoster = Omit<CloudRoster, 'take'> & { cacheKey: string | null }

const rosterFromCache = (cacheKey: string | null): ShownRoster => {
  const cached = cacheKey && readRosterCache(cacheKey)
  return { ...NOTHING, ...(cached && { ...cached, loaded: true }), cacheKey }
}

/** The account's orbels: from the device at once, then from the server time and again. */
export function useCloudRoster(
  { client, store }: ChatScreenCore,
  { user }: LocalChatScreenProps,
): CloudRoster {
  const { t } = useI18n()
  const cacheKey = client.canUseCloudChat() ? rosterCacheKey(user) : null
  const [roster, setRoster] = useState(() => rosterFromCache(cacheKey))
  if (roster.cacheKey !== cacheKey) setRoster(rosterFromCache(cacheKey))

  const take = useCallback(
    (news: Partial<KnownOrbels>) =>
      setRoster((before) => {
        const next = { ...before, ...news, loaded: true, error: null }
        return JSON.stringify(next) === JSON.stringify(before) ? before : next
      }),
    [],
  )
  useEffect(() => {
    if (roster.cacheKey && roster.loaded && !roster.error) {
      writeRosterCache(roster.cacheKey, roster)
    }
  }, [roster])

  const load = useCallback(
    async (signal: AbortSignal) => {
      try {
        const news = await fetchRoster(client)
        if (!signal.aborted) take(news)
      } catch (error) {
        if (signal.aborted) return
        void networkStatus.refresh()
        setRoster((before) =>
          before.butler || before.orbels.length > 0
            ? before
            : { ...before, loaded: true, error: cloudOrbelErrorText(error, t) },
        )
      }
    },
    [client, t, take],
  )

  const [occasions, setOccasions] = useState(0)
  const inChat = useStore(store, (state) => state.inChat)
  useEffect(() => {
    if (inChat) return () => setOccasions((count) => count + 1)
  }, [inChat])
  useEffect(() => onOrbelChange(() => setOccasions((count) => count + 1)), [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: after each visit to a chat and each change of an orbel it looks again
  useEffect(() => {
    if (!cacheKey) return
    const owner = new AbortController()
    void load(owner.signal)
    return () => owner.abort()
  }, [cacheKey, load, occasions])

  const sessionCount = useStore(client.sessionList, (list) => list.sessions?.length)
  useEffect(() => {
    if (!cacheKey || sessionCount === undefined) return
    const owner = new AbortController()
    const timer = setTimeout(() => void load(owner.signal), CHATS_ARRIVE_MS)
    return () => {
      clearTimeout(timer)
      owner.abort()
    }
  }, [cacheKey, load, sessionCount])
  usePolling(load, cacheKey ? REFRESH_MS : null)

  return useMemo(() => ({ ...roster, take }), [roster, take])
}

async function fetchRoster(client: MobileClient): Promise<KnownOrbels> {
  const [listed, butler] = await Promise.all([
    client.listCloudOrbels(),
    client.getCloudButler().catch(() => null),
  ])
  const listedButler = listed.find(isCloudButlerSummary)
  return {
    orbels: listed.filter((orbel) => !isCloudButlerSummary(orbel)),
    butler:
      butler ??
      (listedButler ? { orbel: listedButler, homeSessionId: listedButler.homeSessionId } : null),
  }
}
