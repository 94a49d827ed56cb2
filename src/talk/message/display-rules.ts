import type { SessionChatPrefs } from '@/foundation/records/chat-records'
import type { ChatSettings } from '@/foundation/records/client-settings'
import { resolveResponseMode } from '@/foundation/records/session-chat-prefs'

/** As much of a chat, of any host, as the rules ask for. */
interface ChatKind extends Pick<SessionChatPrefs, 'showProcess' | 'responseMode'> {
  groupHub?: unknown
  orbelRole?: string
  orbelId?: string
}

const isInstant = (chat: ChatKind) => resolveResponseMode(chat) === 'high-responsiveness'

/** Whether the rows show the tools at work. Without a chat: as a new one will. */
export function shouldShowProcess(chat?: ChatKind | null): boolean {
  if (!chat) return true
  const isGroup = Boolean(chat.groupHub) || chat.orbelRole === 'group'
  return chat.showProcess ?? !(isGroup || isInstant(chat))
}

/** Whether the rows show the reasoning too. */
export function shouldShowProcessDetails(chat?: ChatKind | null): boolean {
  return !chat || (!isInstant(chat) && shouldShowProcess(chat))
}

/** Whether the composer's switch for quick replies is on. */
export function isInstantActive(chat?: ChatKind | null): boolean {
  return chat?.orbelId ? isInstant(chat) : !shouldShowProcess(chat)
}

/** The user may write on while a reply runs. */
export const isFreeChat = (chat: SessionChatPrefs | null, settings: ChatSettings) =>
  Boolean(chat?.freeChat) || settings.freeChatDefault
