import { findSessionByAnyId, serverIdOf } from '@/api/chat/cloud-session-identity'
import { deleteCloudSession } from '@/api/chat/cloud-sessions'
import type { CloudAuth } from '@/api/http/client-headers'
import { accountScopedKey } from '@/foundation/records/account-scope'
import type { ChatSession } from '@/foundation/records/chat-records'
import { readLocalJson, removeLocal, writeLocal } from '@/foundation/state/local-store'
import { asList, asText } from '@/foundation/values/json-values'
import type { Account } from '../account/account'
import type { ChatBook } from '../chats/chat-book'
import { isConnectionFailure, statusOf } from './remote-chat'

/** Deletes on the server the chats that the user deletes here, also when it cannot be reached now. */
export class CloudDeletions {
  constructor(
    private readonly account: Account,
    private readonly chats: ChatBook,
  ) {}

  /** Deleted here, without the server knowing it yet: its listing must not bring them back. */
  waitingIds(): string[] {
    return asList(readLocalJson(waitingKey())).flatMap((id) => asText(id) ?? [])
  }

  /** Never rejects: what the server cannot be told now, it is told by `finish`. */
  async delete(chat: ChatSession): Promise<void> {
    const serverId = serverIdOf(chat)
    const auth = this.account.cloudAuth()
    if (!serverId || !auth) {
      const missing = serverId ? 'cloud auth' : 'serverSessionId'
      console.info(`[CloudChat] skip server delete: missing ${missing}`, chat.id, serverId)
      return
    }
    await this.deleteOnServer(auth, serverId, chat.id)
  }

  /** Deletes what was deleted while the server could not be reached, or just before the app ended. */
  async finish(): Promise<void> {
    const { epoch } = this.account
    for (const serverId of this.waitingIds()) {
      const auth = this.account.cloudAuth()
      if (!auth || epoch !== this.account.epoch) return
      const chat = findSessionByAnyId(this.chats.all(), serverId)
      if (chat) this.chats.remove(chat.id)
      await this.deleteOnServer(auth, serverId)
    }
  }

  private async deleteOnServer(auth: CloudAuth, serverId: string, chatId = ''): Promise<void> {
    storeWaiting([...new Set([...this.waitingIds(), serverId])])
    try {
      await deleteCloudSession(auth, serverId)
      console.info('[CloudChat] deleted server session', chatId, serverId)
    } catch (error) {
      console.warn('[CloudChat] delete server session failed:', chatId, serverId, error)
      if (mayWorkLater(error)) return
    }
    storeWaiting(this.waitingIds().filter((id) => id !== serverId))
  }
}

/** The server is out of reach, in trouble or busy, or wants the user to sign in anew. */
const mayWorkLater = (error: unknown) =>
  isConnectionFailure(error) || statusOf(error) >= 500 || [401, 403, 429].includes(statusOf(error))

const waitingKey = () => accountScopedKey('orbel_chats_to_delete')

function storeWaiting(ids: string[]): void {
  if (ids.length > 0) writeLocal(waitingKey(), JSON.stringify(ids))
  else removeLocal(waitingKey())
}
