import {
  type ChangedFile,
  changedNotes,
  type FileChange,
  planRestore,
  type RestoreOptions,
  readFileChanges,
  unseenChanges,
  withChange,
  withoutChat,
} from '@/engine/file-changes'
import { takeTurns } from '@/foundation/async/take-turns'
import type { ChatSession } from '@/foundation/records/chat-records'
import { parseJson } from '@/foundation/values/json-values'
import type { VaultFileSystem } from '@/vault/files/vault-file-system'

/** Hidden among the workspaces, where no agent's path leads: some notes they may write, but not read. */
const LOG_PATH = '.undo.json'

/**
 * What the agents on this device have done to files, the newest last. Chats shorten the texts, and lose them
 * when the user writes a message anew; and they ask in a new chat to have a note put back.
 */
export class UndoLog {
  private readonly inTurn = takeTurns(1)

  constructor(
    private readonly store: Pick<VaultFileSystem, 'getRootDir' | 'readFileText' | 'writeFileText'>,
  ) {}

  private async changes(): Promise<FileChange[]> {
    const text = await this.store.readFileText(LOG_PATH).catch(() => '')
    return readFileChanges(parseJson(text)) ?? []
  }

  private change(edit: (changes: FileChange[]) => FileChange[] | undefined): Promise<void> {
    const owner = this.store.getRootDir()
    return this.inTurn(async () => {
      const changes = edit(await this.changes())
      if (!changes) return
      if (this.store.getRootDir() !== owner) throw new Error('Somebody else has signed in.')
      await this.store.writeFileText(LOG_PATH, JSON.stringify(changes))
    })
  }

  add(change: FileChange): Promise<void> {
    return this.change((changes) => withChange(changes, change))
  }

  forget(chatId: string): Promise<void> {
    return this.change((changes) => {
      const left = withoutChat(changes, chatId)
      // The log may be long, and most chats have no line there.
      return left.length < changes.length ? left : undefined
    })
  }

  async unseenIn({ id, messages }: ChatSession): Promise<FileChange[]> {
    const isGone = (replyId: string) => !messages.some((message) => message.id === replyId)
    return unseenChanges(await this.changes(), id, isGone)
  }

  async changedNotes() {
    return changedNotes(await this.changes())
  }

  async planRestore(file: ChangedFile, now?: string, how?: RestoreOptions) {
    return planRestore(file, await this.changes(), now, how)
  }
}
