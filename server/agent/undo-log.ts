import {
  type ChangedFile,
  changedNotes,
  type FileChange,
  planRestore,
  type RestoreOptions,
  unseenChanges,
  unseenChangesPrompt,
  withChange,
  withoutChat,
} from '@/engine/file-changes'
import type { Chat } from '../chats/record'
import type { ChatStore } from '../chats/store'
import type { StateFolder } from '../core/state/state-folder'
import { type AgentKit, mayUse, type ToolContext } from './agent-tool'

type Change = ChangedFile & Pick<FileChange, 'before' | 'after' | 'step'>

/** What agents in the cloud have done to the notes of an account and to the files of its chats. */
export class UndoLog {
  constructor(
    private readonly state: StateFolder,
    chats: Pick<ChatStore, 'onRemoved'>,
  ) {
    chats.onRemoved(({ accountId, id }) => {
      const { value, save } = this.recordOf(accountId)
      value.changes = withoutChat(value.changes, id)
      save()
    })
  }

  private recordOf = (accountId: string) =>
    this.state.record(`${accountId}/undo`, (): { changes: FileChange[] } => ({ changes: [] }))

  /** Comes before the change itself: where the disk has no room for the earlier text, neither is made. */
  add({ chat, turn, task }: ToolContext, change: Change): void {
    // In a quick chat, a reply has several messages; what it answers is one.
    const by = { sessionId: chat.id, replyId: turn?.userMessage.id ?? task?.id ?? '' }
    const { value, saveNow } = this.recordOf(chat.accountId)
    const { changes } = value
    value.changes = withChange(changes, { ...change, ...by })
    try {
      saveNow()
    } catch (error) {
      value.changes = changes
      throw error
    }
  }

  /** What the model is told of changes that it sees nothing of any more, but can undo. */
  promptFor(chat: Chat, kit: AgentKit): string {
    const { id, removed } = chat
    const isGone = (replyId: string) => removed.some((message) => message.id === replyId)
    const unseen = unseenChanges(this.recordOf(chat.accountId).value.changes, id, isGone)
    const pathsIn = (isVault: boolean) =>
      unseen
        .filter((change) => change.isVault === isVault)
        .map(({ storePath }) => (isVault ? storePath : storePath.slice(id.length)))
    return Object.entries({ 'vault.restore': pathsIn(true), 'workspace.restore': pathsIn(false) })
      .filter(([restore, paths]) => paths.length > 0 && mayUse(restore, chat, kit))
      .map(([restore, paths]) => unseenChangesPrompt(paths, restore))
      .join('\n\n')
  }

  changedNotes = ({ accountId }: Chat) => changedNotes(this.recordOf(accountId).value.changes)

  planRestore({ accountId }: Chat, file: ChangedFile, now?: string, how?: RestoreOptions) {
    return planRestore(file, this.recordOf(accountId).value.changes, now, how)
  }
}
