import type { ChatSession } from '@/foundation/records/chat-records'

/** Remembers from which message on the chat is free, or no longer is. */
export function switchFreeChat(session: ChatSession, isOn: boolean): void {
  session.freeChat = isOn || undefined
  const afterMessageId = session.messages.at(-1)?.id
  const cut = {
    at: new Date().toISOString(),
    freeChat: isOn,
    ...(afterMessageId && { afterMessageId }),
  }
  session.freeChatCuts = [...(session.freeChatCuts ?? []), cut]
}
