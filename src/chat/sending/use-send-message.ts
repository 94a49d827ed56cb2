import { useState } from 'react'
import { CLOUD_CHAT_SIGN_IN_REQUIRED } from '@/client/cloud-chat/remote-chat'
import type { SendChatRequest } from '@/client/turns/send-chat'
import { alertUser } from '@/foundation/ask'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { type GivenFields, givenIn } from '@/foundation/records/message-reader'
import type { KeptWords } from '@/talk/composer/kept-words'
import type { Composer } from '@/talk/composer/use-composer'
import { isFreeChat } from '@/talk/message/display-rules'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { isEditLeaving, NEW_CHAT_ID, quotedMessage } from '../state/chat-screen-state'
import { insertWhileReplying, isStillBusy } from '../turns/busy-chat'
import { startTurn } from '../turns/start-turn'
import { chatMaker } from './first-message'
import { placeAfter, type SendGate } from './use-send-gate'

/**
 * Sends what was spoken, else what stands in the composer. Spoken words belong to the chat that is open
 * now, though the last of them come a moment later. Says false when they were refused before anything
 * changed.
 */
export type SendMessage = (spoken?: Promise<string>) => Promise<boolean>

export function useSendMessage(
  core: ChatScreenCore,
  composer: Composer,
  keptWords: KeptWords,
  gate: SendGate,
): SendMessage {
  const { t } = useI18n()
  const { client, store } = core
  const [makeChatFor] = useState(() => chatMaker(core))

  async function deliver(message: SendChatRequest): Promise<void> {
    const { sessionId } = message
    const settings = core.client.chatSettings.get()
    if (!(await isStillBusy(core, sessionId))) {
      await startTurn(core, sessionId, () => client.sendChat(message))
    } else if (isFreeChat(client.getSessionSync(sessionId), settings)) {
      await insertWhileReplying(core, message)
    } else {
      throw new Error(t('mobile.chat.busy'))
    }
  }

  /** Says false when the message was refused before anything changed. */
  async function send(given?: string, selectedId = store.get().selectedId): Promise<boolean> {
    const state = store.get()
    // It waits in the composer, or it would get a chat of its own, or overtake an edit that removes it.
    const isOtherFirst = selectedId
      ? isEditLeaving(state, selectedId)
      : NEW_CHAT_ID in state.askedTurns
    const { draft, images, preparing } = composer.store.get()
    const text = (given ?? draft).trim()
    // Nor does it leave without the photos that it is about.
    if (isOtherFirst || preparing > 0 || (!text && images.length === 0)) return false

    const isCloud = selectedId
      ? client.isCloudChatSession(selectedId)
      : state.preferCloud && client.canUseCloudChat()
    if (isCloud && !client.canUseCloudChat()) {
      await alertUser(CLOUD_CHAT_SIGN_IN_REQUIRED)
      return false
    }
    const chat = selectedId ? client.getSessionSync(selectedId) : null
    if (!(await gate.lets({ text, images }))) return false
    const written = composer.store.get()
    // On a slow line the gate takes its time. What was changed meanwhile must pass it as well.
    const isChanged = written.draft !== draft || written.images !== images
    if (given === undefined && isChanged) return store.get().selectedId === selectedId && send()

    const words = { text, sentAt: new Date().toISOString(), ...(chat && placeAfter(chat)) }
    const isQuoting = isCloud && state.quote?.sessionId === selectedId && quotedMessage(state)
    const quote = isQuoting ? state.quote : null
    const fields: GivenFields = { content: text, images, quoteMessageId: quote?.messageId }
    const message = {
      ...givenIn(fields),
      // As chosen by now: the chat that a first message makes begins with a model of its own.
      ...composer.modelForSend(),
      whenKept: keptWords.send(words, given === undefined ? '' : written.draft),
    }
    core.bottomRequests.notify()
    // Words that were spoken leave alone what is typed, and the field of who goes on to write.
    if (given === undefined || written.mode !== 'edit') composer.clear()
    if (given !== undefined) composer.store.set({ draft: written.draft, images: [] })
    store.set({ quote: null })

    await gate.seeOff({ action: 'sendMessage', words, images, quote }, async () => {
      const onMade = (sessionId: string) => keptWords.moveTo(words, { sessionId })
      const sessionId = selectedId ?? (await makeChatFor(message, isCloud, onMade))
      await deliver({ sessionId, ...message })
    })
    return true
  }

  return async (spoken) => {
    if (!spoken) return send()
    const { selectedId, askedTurns } = store.get()
    // Its chat has no name yet: by the time of the last words, it would get another one.
    const isChatInTheMaking = !selectedId && NEW_CHAT_ID in askedTurns
    const text = await spoken
    return !text || (!isChatInTheMaking && send(text, selectedId))
  }
}
