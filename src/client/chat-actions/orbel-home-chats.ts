import { findSessionByAnyId, isCloudRecord } from '@/api/chat/cloud-session-identity'
import { postSessionRead } from '@/api/chat/cloud-sessions'
import type { ChatSession } from '@/foundation/records/chat-records'
import { cutText } from '@/foundation/values/cut-text'
import { nonEmptyTrimmed } from '@/foundation/values/json-values'
import type { Account } from '../account/account'
import type { ChatBook } from '../chats/chat-book'
import { newChatSession } from '../chats/new-session'
import type { SessionDetails } from '../chats/session-details'
import type { SessionDetail } from '../chats/session-records'
import type { SessionLifecycleMembers } from './session-lifecycle'

const MAX_TITLE_LENGTH = 120

interface HomeChatOptions {
  title?: string
  orbelId?: string
  modelSelection?: boolean
}

type ReadMarks = Pick<ChatSession, 'lastReadOrdinal' | 'lastOrdinal' | 'hasUnread'>

/** Chats that others began on the server: an orbel's home, a mini program's task, a channel. */
export interface OrbelHomeChatMembers {
  openCloudOrbelHome(homeSessionId: string, options?: HomeChatOptions): Promise<SessionDetail>
  /** The home chat as this device has it; the options are taken over into its record. */
  peekCloudOrbelHomeSync(homeSessionId: string, options?: HomeChatOptions): SessionDetail | null
  openCloudTaskSession(serverSessionId: string, title?: string): Promise<SessionDetail>
  openCloudLaneSession(serverSessionId: string, title: string, lane: string): Promise<SessionDetail>
  markCloudSessionRead(sessionId: string, lastReadOrdinal?: number): Promise<ReadMarks | null>
}

export function orbelHomeChatMembers(
  account: Pick<Account, 'requireCloudAuth'>,
  chats: ChatBook,
  details: SessionDetails,
  { createSession, getSession }: Pick<SessionLifecycleMembers, 'createSession' | 'getSession'>,
): OrbelHomeChatMembers {
  const findByServerId = (id: string) => findSessionByAnyId(chats.all(), id)

  /** Writes only what differs. */
  function change(chat: ChatSession, changes: Partial<ChatSession>): void {
    const fields = Object.keys(changes) as (keyof ChatSession)[]
    if (fields.some((field) => chat[field] !== changes[field])) chats.change(chat, changes)
  }

  function peekHome(homeSessionId: string, options: HomeChatOptions = {}): SessionDetail | null {
    const home = nonEmptyTrimmed(homeSessionId) && findByServerId(homeSessionId)
    if (!home) return null
    const title = nonEmptyTrimmed(options.title)
    const { orbelId, modelSelection } = options
    change(home, {
      ...(title && { title }),
      ...(orbelId && { orbelId }),
      ...(modelSelection !== undefined && { modelSelection }),
    })
    return details.of(home)
  }

  async function openReadOnly(
    serverSessionId: string,
    title: string,
    marks: Pick<ChatSession, 'miniprogTask' | 'channelLane'>,
  ): Promise<SessionDetail> {
    const id = serverSessionId.trim()
    if (!/^[\w-]{1,80}$/.test(id)) throw new Error('Invalid session id.')
    await chats.whenLoaded()
    const known = findByServerId(id)
    if (known) {
      change(known, marks)
      return getSession(known.id, { forceRefresh: true })
    }
    const session = newChatSession({
      title: cutText(title.trim(), MAX_TITLE_LENGTH),
      cloudChat: true,
      serverSessionId: id,
      llmSessionId: id,
      modelId: 'auto',
      ...marks,
    })
    chats.add(session)
    return getSession(session.id, { forceRefresh: true })
  }

  return {
    peekCloudOrbelHomeSync: peekHome,

    async openCloudOrbelHome(homeSessionId, options = {}) {
      const existingServerSessionId = nonEmptyTrimmed(homeSessionId)
      if (!existingServerSessionId) throw new Error('homeSessionId is required')
      await chats.whenLoaded()
      if (!peekHome(existingServerSessionId, options)) {
        const { title } = options
        await createSession({ title, cloudChat: true, existingServerSessionId })
      }
      const home = peekHome(existingServerSessionId, options)
      if (!home) throw new Error('Chat session not found')
      return getSession(home.id)
    },

    openCloudTaskSession: (serverSessionId, title = 'Mini program task') =>
      openReadOnly(serverSessionId, title, { miniprogTask: true }),

    openCloudLaneSession(serverSessionId, title, lane) {
      const channelLane = /^[a-z][a-z0-9-]{0,30}$/.test(lane) ? lane : 'im'
      return openReadOnly(serverSessionId, title.trim() || channelLane, { channelLane })
    },

    async markCloudSessionRead(sessionId, lastReadOrdinal) {
      await chats.whenLoaded()
      const find = () => chats.get(sessionId) ?? findByServerId(sessionId)
      const known = find()
      if (known && !isCloudRecord(known)) return null
      const serverSessionId = nonEmptyTrimmed(known ? known.serverSessionId : sessionId)
      if (!serverSessionId) return null
      const auth = account.requireCloudAuth()
      const answer = await postSessionRead(auth, serverSessionId, lastReadOrdinal)
      const marks: ReadMarks = {
        lastReadOrdinal: answer.lastReadOrdinal,
        lastOrdinal: answer.lastOrdinal,
        hasUnread: answer.hasUnread,
      }
      const session = find()
      if (session) chats.change(session, marks)
      return marks
    },
  }
}
