import type { Rows } from '../core/state/rows'
import type { StateFolder } from '../core/state/state-folder'
import type { Chat, StoredMessage } from './record'

type ChatRow = Omit<Chat, 'messages'>

/** A chat on the disk: a row for itself and one for each message, so that a long one costs no more. */
export class StoredChat {
  readonly name: string
  /** In which listing it stands. */
  listedStatus: Chat['status']
  private readonly changedOrdinals = new Set<number>()

  constructor(
    private readonly rows: Rows,
    readonly chat: Chat,
  ) {
    this.name = `${chatsFolder(chat.accountId)}${chat.id}`
    this.listedStatus = chat.status
  }

  /** They are written with the chat, or removed when they are no longer part of it. */
  markChanged(messages: readonly StoredMessage[]): void {
    for (const { ordinal } of messages) this.changedOrdinals.add(ordinal)
  }

  write(): void {
    const { messages, ...row } = this.chat
    this.rows.atomically(() => {
      this.rows.put(this.name, row satisfies ChatRow)
      for (const changed of this.changedOrdinals) {
        const message = messages.findLast(({ ordinal }) => ordinal === changed)
        if (message) this.rows.put(this.nameOf(changed), message)
        else this.rows.remove(this.nameOf(changed))
      }
    })
    this.changedOrdinals.clear()
  }

  remove(): void {
    this.rows.atomically(() => {
      for (const [name] of [...this.rows.startingWith(`${this.name}/`)]) this.rows.remove(name)
      this.rows.remove(this.name)
    })
  }

  private nameOf(ordinal: number): string {
    return `${this.name}/${String(ordinal).padStart(9, '0')}`
  }
}

/**
 * Devices show a reply where it ended. One that came whole, such as a greeting or a copy, ended as it
 * began; without that time it would move with every change, such as a reaction.
 */
export function withItsEnd(message: StoredMessage): StoredMessage {
  const { turnOutcome, finishTime, createdAt } = message
  return turnOutcome === 'complete' && !finishTime ? { ...message, finishTime: createdAt } : message
}

/** All chats of an account, by id. */
export function readChats(state: StateFolder, accountId: string): Map<string, StoredChat> {
  const chats = new Map<string, StoredChat>()
  adoptEarlierRecords(state, accountId)
  const folder = chatsFolder(accountId)
  for (const [name, row] of state.rows.startingWith<ChatRow | StoredMessage>(folder)) {
    const [id = '', ordinal] = name.slice(folder.length).split('/')
    if (ordinal) chats.get(id)?.chat.messages.push(withItsEnd(row as StoredMessage))
    else chats.set(id, new StoredChat(state.rows, { ...(row as ChatRow), messages: [] }))
  }
  return chats
}

/** Earlier servers kept each chat in one record, messages and all. */
function adoptEarlierRecords(state: StateFolder, accountId: string): void {
  for (const name of state.names(`${accountId}/chats/`)) {
    const chat = state.find<Chat>(name)?.value
    if (!chat) continue
    const stored = new StoredChat(state.rows, chat)
    stored.markChanged(chat.messages)
    stored.write()
    state.removeRecord(name)
  }
}

const chatsFolder = (accountId: string) => `${accountId}/cloud-chats/`
