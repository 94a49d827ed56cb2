/*
 * Declares how chats that belong to an orbel, a task or a lane are opened, archived and marked as
 * read, and gets all these members from notBuilt.
 */
import type { SessionDetail } from './session-records'

export interface HomeChatOptions {
  title?: string
  orbelId?: string
  modelSelection?: boolean
}

export interface ReadMarks {
  lastReadOrdinal?: number
  lastOrdinal?: number | null
  hasUnread?: boolean
}

import { notBuilt } from '../not-built'

export interface OrbelHomeChatMembers {
  openCloudOrbelHome(homeSessionId: string, options?: HomeChatOptions): Promise<SessionDetail>
  /**
   * The one member that answers without a promise; null is its answer when it has no chat to give.
   */
  peekCloudOrbelHomeSync(homeSessionId: string, options?: HomeChatOptions): SessionDetail | null
  openCloudTaskSession(serverSessionId: string, title?: string): Promise<SessionDetail>
  openCloudLaneSession(serverSessionId: string, title: string, lane: string): Promise<SessionDetail>
  archiveCloudOrbel(orbelId: string): Promise<void>
  markCloudSessionRead(sessionId: string, lastReadOrdinal?: number): Promise<ReadMarks | null>
}

export function orbelHomeChatMembers(): OrbelHomeChatMembers {
  // The names repeat the interface, which does not exist at run time.
  return notBuilt<OrbelHomeChatMembers>(
    'openCloudOrbelHome',
    'peekCloudOrbelHomeSync',
    'openCloudTaskSession',
    'openCloudLaneSession',
    'archiveCloudOrbel',
    'markCloudSessionRead',
  )
}
