import { useState } from 'react'
import { alertUser } from '@/foundation/ask'
import { useLatest } from '@/foundation/async/use-latest'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { failureText } from '@/foundation/network/failure-text'
import type { MessageActions } from '@/talk/message/message-actions'
import type { ChatScreenCore } from '../state/chat-screen-core'

/** What other hooks of the screen do for it. */
interface ScreenActions
  extends Pick<
    MessageActions,
    | 'openArtifact'
    | 'openWorkspaceItem'
    | 'openWikilink'
    | 'openFile'
    | 'stopChat'
    | 'startEdit'
    | 'showChatPanel'
    | 'resendFailed'
    | 'deleteFailed'
  > {
  /** The next message answers this one, and the composer opens for it. */
  quoteMessage: (target: { sessionId: string; messageId: string }) => void
}

export function useMessageActions(
  { client, store, messageRequests }: ChatScreenCore,
  { quoteMessage, ...screenActions }: ScreenActions,
): MessageActions {
  const { t } = useI18n()
  const selectedId = () => store.get().selectedId ?? ''

  return useForwarded<MessageActions>({
    ...screenActions,

    respondInteraction: (message, interaction, response) =>
      client.respondToChatInteraction({
        sessionId: selectedId(),
        messageId: message.id,
        interactionId: interaction.id,
        ...response,
      }),
    saveSecret: (message, interaction, value) =>
      client.saveSecretRequest({
        sessionId: selectedId(),
        messageId: message.id,
        interactionId: interaction.id,
        value,
      }),
    confirmSecretImport: (message, interaction, trust) =>
      client.confirmSecretImport({
        sessionId: selectedId(),
        messageId: message.id,
        interactionId: interaction.id,
        trust,
      }),

    async react(message, emoji, on) {
      const sessionId = selectedId()
      if (!sessionId) return
      try {
        await client.reactToChatMessage({ sessionId, messageId: message.id, emoji, on })
      } catch (error) {
        await alertUser(failureText(t, error) || t('chat.reaction.failed'))
      }
    },
    quote(message) {
      const sessionId = selectedId()
      if (sessionId) quoteMessage({ sessionId, messageId: message.id })
    },
    jumpToMessage: (messageId) => messageRequests.notify(messageId),
  })
}

/** One object for good, whose functions call the newest: rows never render for a new handler. */
function useForwarded<Actions extends Record<keyof Actions, (...args: never[]) => unknown>>(
  actions: Actions,
): Actions {
  const latest = useLatest(actions)
  const [forwarded] = useState(() => {
    const names = Object.keys(actions) as (keyof Actions)[]
    const forward = (name: keyof Actions) => [
      name,
      (...args: never[]) => latest.current[name](...args),
    ]
    return Object.fromEntries(names.map(forward)) as Actions
  })
  return forwarded
}
