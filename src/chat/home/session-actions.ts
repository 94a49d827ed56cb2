/*
 * Turns taps on a chat in the list into calls to the client and changes of the shared selection.
 * Changes to a chat run through one helper, which reports a failure and then refreshes. The props
 * are asked for anew at each use, so after a wait the current callbacks are called.
 */
import type { SessionSummary } from '@/client/sessions/session-records'
import { ask, tell } from '@/foundation/ask'
import { errorText } from '@/foundation/async/error-text'
import type { ChatScreenCore } from '../screen/chat-screen-core'

/** What the user can do with a chat of the list. */
export interface SessionActions {
  open: (session: SessionSummary) => void
  togglePinned: (session: SessionSummary) => void
  toggleArchived: (session: SessionSummary) => void
  /** Asks with this question before. */
  remove: (session: SessionSummary, question: string) => void
}

export function sessionActions(core: ChatScreenCore): SessionActions {
  const { client, props } = core

  async function change(act: () => Promise<unknown>): Promise<void> {
    try {
      await act()
    } catch (error) {
      await tell(errorText(error))
    }
    // Runs after a failure too, so that the list shows what really holds.
    await props().onRefresh()
  }

  async function markRead(sessionId: string): Promise<void> {
    // A failure stays silent: the chat opens all the same.
    await client.markCloudSessionRead(sessionId).catch(() => undefined)
    await props().onRefresh()
  }

  return {
    open({ id, title, cloudChat }) {
      core.select(id)
      core.setInChat(true)
      props().onTitleChange(title || undefined)
      if (cloudChat) void markRead(id)
    },

    // A chat with a pinnedAt is asked to be unpinned, one without to be pinned.
    togglePinned: ({ id, pinnedAt }) => void change(() => client.setSessionPinned(id, !pinnedAt)),

    toggleArchived: ({ id, archivedAt }) =>
      void change(() => client.setSessionArchived(id, !archivedAt)),

    async remove({ id }, question) {
      if (!(await ask(question))) return
      await change(async () => {
        await client.deleteSession(id)
        // Reached only if the deletion succeeded. The selection is read now, as the user may have
        // gone to another chat meanwhile.
        core.setSessionAttention(id, null)
        if (core.store.get().selectedId === id) core.select(null)
      })
    },
  }
}
