/*
 * Opens the home chats of orbels and of the butler, loading them when they are not at hand. Loads
 * pass through `stillWanted`, which drops a chat if the user has moved on or asked for another one
 * meanwhile; what is left goes to `showSession`. The actions share one request counter and are
 * rebuilt only when the core changes, reading the translations and the roster through a ref.
 */
import { useMemo, useState } from 'react'
import type { SessionDetail } from '@/client/chats/session-records'
import { alertUser } from '@/foundation/ask'
import { useLatest } from '@/foundation/async/use-latest'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { failureText } from '@/foundation/network/failure-text'
import { cloudOrbelErrorText } from '@/orbels/cloud-orbel-error-text'
import { startChatOpenMetric } from '../open-timing/chat-open-metrics'
import { markSessionRead, showSession } from '../session-list/session-actions'
import { knownOrbel } from '../state/chat-orbel'
import type { ChatScreenCore } from '../state/chat-screen-core'
import type { CloudRoster } from './use-cloud-roster'

/** An orbel as far as its home chat needs to know it. */
interface OrbelAtHome {
  id: string
  name: string
  homeSessionId: string
  modelSelection?: boolean
}

/** Ways to the home chats of orbels. Those that answer give the chat's id, or nothing. */
export interface OrbelChats {
  /** The orbel whose chat is on its way. */
  openingId: string | null
  openOrbelHome: (orbel: OrbelAtHome, metricEntry?: string) => Promise<string | undefined>
  /** For an orbel that may not be among the known ones; its id may be empty. */
  openPeerOrbel: (orbelId: string, homeSessionId?: string) => Promise<void>
  /** Makes the butler if there is none. */
  enableCloudButler: () => Promise<string | undefined>
}

export function useOrbelChats(core: ChatScreenCore, roster: CloudRoster): OrbelChats {
  const { t } = useI18n()
  const latest = useLatest({ t, roster })
  const [openingId, setOpeningId] = useState<string | null>(null)

  const actions = useMemo(() => {
    const { client } = core

    // Shared by all the actions below, so a butler request also outdates an orbel's. If request 1
    // arrives after request 2 has begun, 1 no longer equals 2 and its chat is dropped.
    let newestRequest = 0

    /** Nothing when the user has gone elsewhere, or wants another one, while it was on its way. */
    async function stillWanted(load: () => Promise<SessionDetail>): Promise<SessionDetail | null> {
      const request = ++newestRequest
      const before = core.store.get()
      const chat = await load()
      const { selectedId, inChat } = core.store.get()
      // Only the start and the end are compared: whoever left and came back to the same chat
      // counts as still here.
      const isHere = selectedId === before.selectedId && inChat === before.inChat
      return isHere && request === newestRequest ? chat : null
    }

    async function openHome(
      { id, name, homeSessionId, modelSelection }: OrbelAtHome,
      metricEntry?: string,
    ): Promise<string | undefined> {
      if (metricEntry) startChatOpenMetric(metricEntry, undefined, true)
      const options = { title: name, orbelId: id, modelSelection }
      // A chat that is at hand is shown without a wait, and without `openingId` being set.
      let chat: SessionDetail | null = client.peekCloudOrbelHomeSync(homeSessionId, options)
      if (!chat) {
        setOpeningId(id)
        try {
          chat = await stillWanted(() => client.openCloudOrbelHome(homeSessionId, options))
        } catch (error) {
          await alertUser(failureText(latest.current.t, error))
        } finally {
          // Clears only its own mark. If o2 was asked for while o1 was loading, the end of o1
          // leaves "o2" in place.
          setOpeningId((opening) => (opening === id ? null : opening))
        }
      }
      // Reached after a failure, which was already told above, as well as for a chat that is no
      // longer wanted.
      if (!chat) return undefined
      void markSessionRead(core, chat.id)
      return showSession(core, chat.id)
    }

    async function openPeer(orbelId: string, homeSessionId?: string): Promise<void> {
      const known = knownOrbel(latest.current.roster, orbelId)
      // The caller's chat id goes before the known one; a blank one counts as absent.
      const homeId = homeSessionId?.trim() || known?.homeSessionId
      // The chat's id is enough to open it, so an unknown orbel is not looked up here, and an
      // empty orbel id is left out of the options.
      if (homeId && !known) {
        const options = { orbelId: orbelId || undefined }
        const chat =
          client.peekCloudOrbelHomeSync(homeId, options) ??
          (await stillWanted(() => client.openCloudOrbelHome(homeId, options)))
        if (chat) showSession(core, chat.id)
        return
      }
      // An unknown orbel gets here only without a chat id, so its details have to supply one. With
      // an empty orbel id too there is nothing to ask for, and the error below is thrown.
      const orbel = known ?? (orbelId ? (await client.getCloudOrbelDetails(orbelId)).orbel : null)
      const home = homeId || orbel?.homeSessionId
      if (!orbel || !home) throw new Error(latest.current.t('chat.peer_tip.open_failed'))
      // No metric entry is passed, since `openPeerOrbel` has already started the metric.
      await openHome({ ...orbel, homeSessionId: home })
    }

    return {
      openOrbelHome: (orbel: OrbelAtHome, metricEntry = 'orbel') => openHome(orbel, metricEntry),

      async openPeerOrbel(orbelId: string, homeSessionId?: string) {
        startChatOpenMetric('peer-tip', undefined, true)
        try {
          await openPeer(orbelId, homeSessionId)
        } catch (error) {
          const { t } = latest.current
          await alertUser(failureText(t, error) || t('chat.peer_tip.open_failed'))
        }
      },

      async enableCloudButler() {
        try {
          const chat = await stillWanted(async () => (await client.ensureCloudButler()).session)
          return chat ? showSession(core, chat.id) : undefined
        } catch (error) {
          await alertUser(cloudOrbelErrorText(error, latest.current.t))
          return undefined
        }
      },
    }
  }, [core, latest])

  return { ...actions, openingId }
}
