import { tell } from '@/foundation/ask'
import type { Translate } from '@/foundation/i18n/translate'
import { failureText } from '@/foundation/network/failure-text'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { shownChat } from '../state/chat-screen-state'

/** Switches the open chat to quick replies, without thinking and tools on show, or back. */
export async function setInstant(
  { client, store }: ChatScreenCore,
  on: boolean,
  t: Translate,
): Promise<void> {
  const chat = shownChat(store.get())
  if (!chat) return
  try {
    await client.setSessionChatPrefs(chat.id, {
      showProcess: !on,
      ...(chat.orbelId && { responseMode: on ? 'high-responsiveness' : 'default' }),
    })
  } catch (error) {
    await tell(failureText(t, error))
  }
}
