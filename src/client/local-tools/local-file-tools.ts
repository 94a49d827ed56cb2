import type { FileOperation } from '@/engine/permission-store'
import { isWrittenByUser } from '@/foundation/records/chat-interactions'
import type { ToolPathChange } from '@/foundation/records/chat-records'
import { looksBinaryText } from '@/foundation/values/file-kinds'
import { asText, type JsonObject } from '@/foundation/values/json-values'
import { misleads } from '@/foundation/values/reversing-letters'
import { normalizeVaultPath } from '@/vault/files/vault-paths'
import { textFromAgent } from '@/vault/text/text-from-agent'
import {
  resolveSessionWorkspacePath,
  sessionWorkspaceDisplayPath,
} from '../chats/session-workspace-paths'
import type { LocalParts } from '../local-turn/local-parts'
import { isUtf8 } from '../notes/note-texts'
import { NOTE_HAS_CHANGED, NOTE_IS_UNKNOWN, NOTE_IS_UNREADABLE } from '../notes/vault-writing'
import type { LocalTurnToken } from '../turns/running-turns'

/** A file or folder of the notes or of the chat's workspace, as the agent named it. */
interface AgentFile {
  isVault: boolean
  /** As the user and the permission rules see it; empty for the notes or the workspace as a whole. */
  path: string
  /** In its store. */
  storePath: string
}

export interface LocalFileTools {
  locate(path: string, isVault: boolean): AgentFile
  /** For the app alone, so that nobody is asked. Nothing when there is no such file. */
  currentContent(file: AgentFile): Promise<string | undefined>
  write(file: AgentFile, content: string): Promise<ToolPathChange>
  read(file: AgentFile): Promise<string>
  remove(file: AgentFile): Promise<ToolPathChange>
  /** The files below a folder. */
  list(folder: AgentFile): Promise<string[]>
}

/** What a turn may do with files. Each operation asks the user first where no rule decides. */
export function localFileTools(
  {
    permissionStore,
    turns,
    vault,
    notes,
    workspaces,
    chats,
  }: Pick<LocalParts, 'permissionStore' | 'turns' | 'vault' | 'notes' | 'workspaces' | 'chats'>,
  turn: LocalTurnToken,
): LocalFileTools {
  const { sessionId } = turn
  const { signal } = turn.abort
  const storeOf = ({ isVault }: AgentFile) => (isVault ? vault.files : workspaces)
  const displayPath = (storePath: string) => sessionWorkspaceDisplayPath(sessionId, storePath)

  /** A turn that is stopped takes its request along. */
  async function askUser(operation: FileOperation, { path, isVault }: AgentFile) {
    const withdraw = () => permissionStore.cancelSession(sessionId)
    signal.addEventListener('abort', withdraw)
    const answer = await permissionStore.requestPermission(sessionId, operation, path, isVault)
    signal.removeEventListener('abort', withdraw)
    return answer
  }

  /** The user would be asked about one name, and open or lose all that lies in it. */
  async function refuseFolder(file: AgentFile): Promise<void> {
    const entry = await storeOf(file)
      .stat(file.storePath)
      .catch(() => undefined)
    if (entry?.isDirectory) throw new Error('This is a folder, not a file.')
  }

  async function permit(operation: FileOperation, file: AgentFile): Promise<void> {
    const { status } = permissionStore.checkPermission(operation, file.path, file.isVault)
    const answer = status === 'ask-user' ? await askUser(operation, file) : status
    if (answer === 'denied' || answer === 'deny') throw new Error('Permission denied by user')
  }

  /** While a tool waited, its account may have signed out; the files are another's then. */
  function requireRunningTurn(): void {
    if (turns.isOver(turn)) throw new Error('Cancelled')
  }

  const currentContent = ({ isVault, storePath }: AgentFile) =>
    isVault ? notes.read(storePath) : workspaces.readFileText(storePath).catch(() => undefined)

  /** As the agent knew them when it called. What it reads now, it has yet to see. */
  const knownNotes = new Map(turn.knownNotes)

  function userMessages(): string[] {
    const messages = chats.get(sessionId)?.messages ?? []
    return messages.filter(isWrittenByUser).map((message) => message.content)
  }

  async function writeInWorkspace(file: AgentFile, content: string): Promise<ToolPathChange> {
    await permit('write', file)
    const previousContent = await currentContent(file)
    requireRunningTurn()
    await workspaces.writeFileText(file.storePath, content)
    return { path: file.path, isVault: false, previousContent, contentAfter: content }
  }

  /**
   * The agent gives the whole text of a note: it may replace only one that it knows. It may have meant to
   * make a new one, and the user may have written on while it thought, or before they answered.
   */
  async function writeNote(file: AgentFile, content: string): Promise<ToolPathChange> {
    const { path, storePath } = file
    const previousContent = await currentContent(file)
    const known = knownNotes.get(path)
    if (previousContent?.trim() && previousContent !== known) {
      throw new Error(known === undefined ? NOTE_IS_UNKNOWN : NOTE_HAS_CHANGED)
    }
    const isWhole = await isUtf8(vault.files, { path: storePath, text: previousContent ?? '' })
    if (!isWhole) throw new Error(NOTE_IS_UNREADABLE)
    await permit('write', file)
    const contentAfter = textFromAgent(path, content, {
      before: previousContent,
      messages: userMessages(),
    })
    requireRunningTurn()
    await notes.write(storePath, contentAfter, previousContent)
    turn.knownNotes.set(path, contentAfter)
    knownNotes.set(path, contentAfter)
    return { path, isVault: true, previousContent, contentAfter }
  }

  return {
    locate(path, isVault) {
      // It stands in the question that the user answers.
      if (misleads(path)) {
        throw new Error('A path may hold no line breaks and no letters that change its direction.')
      }
      if (!isVault) {
        const storePath = resolveSessionWorkspacePath(sessionId, path)
        return { isVault, path: displayPath(storePath), storePath }
      }
      const note = normalizeVaultPath(path.replace(/^vault(?:\/|$)/, ''))
      if (/^\.\.(?:\/|$)/.test(note)) throw new Error(`This path leads out of the notes: ${path}`)
      return { isVault, path: note, storePath: note }
    },

    currentContent,

    async write(file, content) {
      if (!file.path) throw new Error('Missing path for write')
      await refuseFolder(file)
      return file.isVault ? writeNote(file, content) : writeInWorkspace(file, content)
    },

    async read(file) {
      if (!file.path && file.isVault) throw new Error('Missing path for read')
      await refuseFolder(file)
      await permit('read', file)
      const content = await currentContent(file)
      // Whoever writes calls into its text often leaves out where the file is.
      const hint = file.isVault ? '' : '. Notes need isVault: true.'
      if (content === undefined) throw new Error(`File not found${hint}`)
      // A film or a PDF would fill the model's window with signs that mean nothing.
      if (looksBinaryText(content)) throw new Error('This file holds no text that can be read.')
      if (file.isVault) turn.knownNotes.set(file.path, content)
      return content
    },

    async remove(file) {
      if (!file.path) throw new Error('Missing path for delete')
      await refuseFolder(file)
      await permit('delete', file)
      const previousContent = await currentContent(file)
      requireRunningTurn()
      if (file.isVault) await notes.remove(file.storePath)
      else await workspaces.deleteFile(file.storePath)
      const { path, isVault } = file
      return { path, isVault, previousContent, contentAfter: '' }
    },

    async list(folder) {
      await permit('list', folder)
      const entries = await storeOf(folder).listFiles(folder.storePath)
      const files = entries.filter((entry) => !entry.isDirectory).map((entry) => entry.path)
      return folder.isVault ? files : files.map(displayPath)
    },
  }
}

export function pathArgument({ path }: JsonObject): string {
  return (asText(path) ?? '').replace(/^\/+/, '')
}

/** Whether a call is about the notes. A document that names no place goes there too. */
export function isForNotes({ isVault, target, ...args }: JsonObject): boolean {
  if (isVault === true || target === 'vault') return true
  if (typeof isVault === 'boolean' || target === 'workspace') return false
  const path = pathArgument(args)
  const isElsewhere = /^(?:workspace|src|sessions)\//.test(path)
  return /^(?:vault|notes)\//.test(path) || (!isElsewhere && path.endsWith('.md'))
}
