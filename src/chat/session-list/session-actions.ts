import type { SessionSummary } from '@/client/chats/session-records'
import { alertUser, ask } from '@/foundation/ask'
import type { Translate } from '@/foundation/i18n/translate'
import { failureText } from '@/foundation/network/failure-text'
import { startChatOpenMetric } from '../open-timing/chat-open-metrics'
import type { ChatScreenCore } from '../state/chat-screen-core'

/** What the user can do with a chat of the list. */
export interface SessionActions {
  open: (session: SessionSummary, entry: 'session-list' | 'drawer') => void
  togglePinned: (session: SessionSummary) => void
  toggleArchived: (session: SessionSummary) => void
  /** Asks before. */
  remove: (session: SessionSummary) => void
}

export function sessionActions(core: ChatScreenCore, t: Translate): SessionActions {
  const { client } = core

  async function change(act: () => Promise<unknown>): Promise<void> {
    try {
      await act()
    } catch (error) {
      await alertUser(failureText(t, error))
    }
  }

  return {
    open(session, entry) {
      startChatOpenMetric(entry, session.id)
      showSession(core, session.id)
      if (session.cloudChat) void markSessionRead(core, session.id)
    },

    togglePinned: ({ id, pinnedAt }) => void change(() => client.setSessionPinned(id, !pinnedAt)),

    toggleArchived: ({ id, archivedAt }) =>
      void change(() => client.setSessionArchived(id, !archivedAt)),

    async remove({ id }) {
      if (!(await ask(t('chat.deleteConfirm')))) return
      await change(async () => {
        await client.deleteSession(id)
        core.setSessionAttention(id, null)
        if (core.store.get().selectedId === id) core.go({ selectedId: null })
      })
    },
  }
}

/** Opens a chat over whatever is on screen. Returns its id. */
export function showSession({ go }: ChatScreenCore, id: string): string {
  go({ selectedId: id, inChat: true, showSessions: false })
  return id
}

export async function markSessionRead(
  { client }: ChatScreenCore,
  sessionId: string,
): Promise<void> {
  await client.markCloudSessionRead(sessionId).catch(() => undefined)
}
