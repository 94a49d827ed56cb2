import { useEffect } from 'react'
import { alertUser } from '@/foundation/ask'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useStore } from '@/foundation/state/store'
import type { ChatScreenCore } from '../state/chat-screen-core'

/**
 * Closes the open chat once it has been deleted on another device. Two records of one chat may also
 * have become one: then the one that remains takes its place.
 */
export function useGoneChat(core: ChatScreenCore): void {
  const { t } = useI18n()
  useEffect(
    () =>
      core.client.onChatGone(({ id, title }) => {
        if (!core.isViewingSession(id)) return
        void alertUser(t('chat.closed_elsewhere', { title: title || t('chat.untitled') }))
      }),
    [core, t],
  )

  const sessions = useStore(core.client.sessionList, (list) => list.sessions)
  useEffect(() => {
    const { openChat, selectedId } = core.store.get()
    if (!sessions || !openChat || openChat.id !== selectedId) return
    if (core.client.getSessionSync(openChat.id)) return
    const { serverSessionId } = openChat
    const same =
      serverSessionId && sessions.find((session) => session.serverSessionId === serverSessionId)
    core.go(same ? { selectedId: same.id } : { selectedId: null, inChat: false })
  }, [core, sessions])
}
