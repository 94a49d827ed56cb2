import type { BlockPlace } from './reading-anchor'

const REMEMBERED_CHATS = 20

/** Where a chat was left that was not read to its end. */
export interface ListPosition {
  /** The newest message then: with a newer one, the chat opens at its end. */
  lastId: string
  /** The message at the top of the list, and what stood there of it. */
  topId: string
  blocks: BlockPlace[]
}

const positions = new Map<string, ListPosition>()

export const positionIn = (sessionId: string): ListPosition | undefined => positions.get(sessionId)

export function rememberPosition(sessionId: string, position: ListPosition | null): void {
  positions.delete(sessionId)
  if (position) positions.set(sessionId, position)
  const [oldest] = positions.keys()
  if (positions.size > REMEMBERED_CHATS && oldest) positions.delete(oldest)
}
