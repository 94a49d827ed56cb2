import { findSessionByAnyId, serverIdOf } from '@/api/chat/cloud-session-identity'
import { deleteCloudSession, getCloudSession } from '@/api/chat/cloud-sessions'
import type { CloudAuth } from '@/api/http/client-headers'
import { isGoneStatus } from '@/foundation/network/network-errors'
import { accountScopedKey } from '@/foundation/records/account-scope'
import { isWrittenByUser } from '@/foundation/records/chat-interactions'
import type { ChatSession } from '@/foundation/records/chat-records'
import { laterTimestamp, toEpochMs } from '@/foundation/records/session-times'
import { readLocalJson, removeLocal, writeLocal } from '@/foundation/state/local-store'
import { asList, asText } from '@/foundation/values/json-values'
import { nonEmptyText, recordReader } from '@/foundation/values/record-reader'
import type { Account } from '../account/account'
import type { ChatBook } from '../chats/chat-book'
import { timeInChat } from '../chats/own-messages'
import { isConnectionFailure, statusOf } from './remote-chat'

/** A chat of the server that is to go. */
interface Deletion {
  id: string
  /** When the user deleted it. */
  at: string
}

/** As many of its newest messages as a chat is looked through for what was written since. */
const ROWS_LOOKED_THROUGH = 200

/** Deletes on the server the chats that the user deletes here, also when it cannot be reached now. */
export class CloudDeletions {
  constructor(
    private readonly account: Account,
    private readonly chats: ChatBook,
  ) {}

  /** Deleted here, without the server knowing it yet: its listing must not bring them back. */
  waitingIds(): string[] {
    return readWaiting().map(({ id }) => id)
  }

  /** Never rejects: what the server cannot be told now, it is told by `finish`. */
  async delete(chat: ChatSession): Promise<void> {
    const id = serverIdOf(chat)
    const auth = this.account.cloudAuth()
    if (!id || !auth) {
      const missing = id ? 'cloud auth' : 'serverSessionId'
      console.info(`[CloudChat] skip server delete: missing ${missing}`, chat.id, id)
      return
    }
    // The server's clock may be ahead of this device's.
    const now = timeInChat(chat)
    const at = laterTimestamp(now, chat.updatedAt) ?? now
    storeWaiting([...readWaiting().filter((other) => other.id !== id), { id, at }])
    await deleteOnServer(auth, id)
  }

  /**
   * Deletes what was deleted while the server could not be reached, or just before the app ended. A
   * chat in which the user has written since, on another device, comes back.
   */
  async finish(): Promise<void> {
    const { epoch } = this.account
    for (const deletion of readWaiting()) {
      const auth = this.account.cloudAuth()
      if (!auth || epoch !== this.account.epoch) return
      const isInUse = await isWrittenSince(auth, deletion)
      if (epoch !== this.account.epoch) return
      if (isInUse) forget(deletion.id)
      if (isInUse !== false) continue
      const chat = findSessionByAnyId(this.chats.all(), deletion.id)
      if (chat) this.chats.remove(chat.id)
      await deleteOnServer(auth, deletion.id)
    }
  }
}

/** Null when the server can't tell now. */
async function isWrittenSince(auth: CloudAuth, { id, at }: Deletion): Promise<boolean | null> {
  try {
    const { messages } = await getCloudSession(auth, id, { limit: ROWS_LOOKED_THROUGH })
    return messages.some(
      (message) => isWrittenByUser(message) && toEpochMs(message.createdAt) > toEpochMs(at),
    )
  } catch (error) {
    return isGoneStatus(statusOf(error)) ? false : null
  }
}

async function deleteOnServer(auth: CloudAuth, id: string): Promise<void> {
  try {
    await deleteCloudSession(auth, id)
    console.info('[CloudChat] deleted server session', id)
  } catch (error) {
    console.warn('[CloudChat] delete server session failed:', id, error)
    if (mayWorkLater(error)) return
  }
  forget(id)
}

/** The server is out of reach, in trouble or busy, or wants the user to sign in anew. */
const mayWorkLater = (error: unknown) =>
  isConnectionFailure(error) || statusOf(error) >= 500 || [401, 403, 429].includes(statusOf(error))

const waitingKey = () => accountScopedKey('orbel_chats_to_delete')

const readDeletion = recordReader<Deletion>({ id: nonEmptyText, at: nonEmptyText }, {})

/** Earlier versions kept the ids alone: nothing was written after a deletion of now. */
const readWaiting = (): Deletion[] =>
  asList(readLocalJson(waitingKey())).flatMap((kept) => {
    const id = asText(kept)
    return (id ? { id, at: new Date().toISOString() } : readDeletion(kept)) ?? []
  })

const forget = (id: string) => storeWaiting(readWaiting().filter((other) => other.id !== id))

function storeWaiting(deletions: Deletion[]): void {
  if (deletions.length > 0) writeLocal(waitingKey(), JSON.stringify(deletions))
  else removeLocal(waitingKey())
}
