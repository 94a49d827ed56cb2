import type { SessionMarks } from '@/client/chats/session-records'
import type { ChatScreenCore } from '../state/chat-screen-core'

/** Opens a chat over whatever is on screen. Returns its id. */
export function showSession(
  { select, setInChat, props }: ChatScreenCore,
  { id, title }: Pick<SessionMarks, 'id' | 'title'>,
): string {
  select(id)
  setInChat(true)
  props().setShowSessions(false)
  props().onShow({ title: title || null })
  return id
}

export async function markSessionRead(
  { client }: ChatScreenCore,
  sessionId: string,
): Promise<void> {
  await client.markCloudSessionRead(sessionId).catch(() => undefined)
}
