import { useCallback, useEffect, useMemo } from 'react'
import type { KnownOrbels } from '@/client/orbels/orbel-roster'
import { usePolling } from '@/foundation/async/use-polling'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { networkStatus } from '@/foundation/network/network-status'
import { useStore } from '@/foundation/state/store'
import { cloudOrbelErrorText } from '@/orbels/cloud-orbel-error-text'
import type { ChatScreenCore } from '../state/chat-screen-core'

const REFRESH_MS = 60_000
/** Hundreds of chats that are new to the device arrive in many steps. */
const CHATS_ARRIVE_MS = 1000

export interface CloudRoster extends KnownOrbels {
  /** False until there are orbels to show, or it is certain why there are none. */
  loaded: boolean
  /** Why nothing could be loaded. */
  error: string | null
}

/** The account's orbels, as new as the screen needs them. */
export function useCloudRoster({ client, store }: ChatScreenCore): CloudRoster {
  const { t } = useI18n()
  const roster = useStore(client.orbelRoster, (known) => known)
  const canUseCloud = client.canUseCloudChat()
  const refresh = useCallback(async () => {
    if (!(await client.refreshOrbelRoster())) void networkStatus.refresh()
  }, [client])

  useEffect(() => {
    if (canUseCloud) void refresh()
  }, [canUseCloud, refresh])

  const inChat = useStore(store, (state) => state.inChat)
  useEffect(() => {
    if (inChat) return () => void refresh()
  }, [inChat, refresh])

  const sessionCount = useStore(client.sessionList, (list) => list.sessions?.length)
  useEffect(() => {
    if (!canUseCloud || sessionCount === undefined) return
    const timer = setTimeout(refresh, CHATS_ARRIVE_MS)
    return () => clearTimeout(timer)
  }, [canUseCloud, refresh, sessionCount])
  usePolling(refresh, canUseCloud ? REFRESH_MS : null)

  return useMemo(
    () => ({ ...roster, error: roster.error ? cloudOrbelErrorText(roster.error, t) : null }),
    [roster, t],
  )
}
