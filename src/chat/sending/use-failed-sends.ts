import { CloudChatCancelledError, CloudChatSendFailedError } from '@/client/cloud-turn/sending'
import { alertUser } from '@/foundation/ask'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { failureText } from '@/foundation/network/failure-text'
import type { ChatMessage } from '@/foundation/records/chat-records'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { startTurn } from '../turns/start-turn'
import { tellRefusal } from './use-send-gate'

/** What the user can do with a message that never reached the server. */
export interface FailedSends {
  resendFailed: (message: ChatMessage) => Promise<void>
  deleteFailed: (message: ChatMessage) => Promise<void>
}

export function useFailedSends(core: ChatScreenCore): FailedSends {
  const { t } = useI18n()
  const { client, store } = core

  const forFailed =
    (act: (sessionId: string, messageId: string) => Promise<unknown>) =>
    async ({ id, clientDelivery }: ChatMessage) => {
      const { selectedId } = store.get()
      if (!selectedId || clientDelivery !== 'failed') return
      try {
        await act(selectedId, id)
      } catch (error) {
        if (error instanceof CloudChatCancelledError) return
        // The message stands in the chat as failed once more.
        if (error instanceof CloudChatSendFailedError) {
          await tellRefusal(client, t, selectedId, error)
        } else await alertUser(failureText(t, error))
      }
    }

  return {
    resendFailed: forFailed((sessionId, messageId) =>
      startTurn(core, sessionId, () => client.resendFailedSend(sessionId, messageId)),
    ),
    deleteFailed: forFailed(async (sessionId, messageId) =>
      core.takeOver(await client.deleteFailedSend(sessionId, messageId)),
    ),
  }
}
