/*
 * Queues a write, then builds the detail once, so that the listeners and the caller get the same
 * object. It does not wait until the chat is saved.
 */
import type { ChatSession } from '@/foundation/records/chat-records'
import type { MobileClient } from '../mobile-client'
import type { SessionDetail } from './session-records'

type SessionKeeper = Pick<
  MobileClient,
  '_notifySessionUpdated' | '_persistSessions' | '_toSessionDetail'
>

/** Writes a changed chat to the device and shows it. */
export function keepAndShow(client: SessionKeeper, session: ChatSession): SessionDetail {
  client._persistSessions()
  const detail = client._toSessionDetail(session)
  client._notifySessionUpdated(detail)
  return detail
}
