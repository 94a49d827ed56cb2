import { goneNotesHint, NOTHING_TO_REDO, type RestoreOptions } from '@/engine/file-changes'
import type { FileOperation } from '@/engine/permission-store'
import { isFork, textsOfUser } from '@/foundation/records/chat-interactions'
import type { ToolPathChange } from '@/foundation/records/chat-records'
import { cutText } from '@/foundation/values/cut-text'
import { looksBinaryText } from '@/foundation/values/file-kinds'
import { asText, type JsonObject } from '@/foundation/values/json-values'
import { replacePassage } from '@/foundation/values/replace-passage'
import { misleads } from '@/foundation/values/reversing-letters'
import { normalizeVaultPath } from '@/vault/files/vault-paths'
import { textFromAgent } from '@/vault/text/text-from-agent'
import {
  resolveSessionWorkspacePath,
  sessionWorkspaceDisplayPath,
} from '../chats/session-workspace-paths'
import type { LocalParts } from '../local-turn/local-parts'
import { isUtf8, listFilePaths, listNotes, readTexts } from '../notes/note-texts'
import { linesWith } from '../notes/vault-search'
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
  /** Replaces one passage, or all like it; without a passage, adds the text at the end. */
  edit(file: AgentFile, passage: string, text: string, all?: boolean): Promise<ToolPathChange>
  read(file: AgentFile): Promise<string>
  remove(file: AgentFile): Promise<ToolPathChange>
  /** Undoes the last change that an agent has made to it, or makes it anew. The hint is for the model. */
  restore(file: AgentFile, how: RestoreOptions): Promise<{ change: ToolPathChange; hint: string }>
  /** The files below a folder. */
  list(folder: AgentFile): Promise<string[]>
  /** The lines of notes that hold the words, each with its note. */
  search(words: string): Promise<string[]>
}

const LONGEST_LINE = 200
/** Of a long paragraph, so much is told before the words that were looked for. */
const LETTERS_BEFORE = 40

/** Models look for it before they undo a deletion. */
const FILE_WAS_DELETED = 'File not found. An agent has deleted it: file_restore brings it back.'
const NOTHING_TO_UNDO =
  'No agent on this device has done anything to this file that could be undone. What those in the cloud have done can be undone in a cloud chat.'
const NO_ROOM =
  'Nothing was changed, for the earlier text could not be kept: the storage is full. The user can delete files by hand.'

/** What a turn may do with files. Each operation asks the user first where no rule decides. */
export function localFileTools(
  {
    permissionStore,
    turns,
    vault,
    notes,
    workspaces,
    undoLog,
    chats,
  }: Pick<
    LocalParts,
    'permissionStore' | 'turns' | 'vault' | 'notes' | 'workspaces' | 'undoLog' | 'chats'
  >,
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

  const mayRead = (path: string) =>
    permissionStore.checkPermission('read', path, true).status !== 'denied'

  async function permit(operation: FileOperation, file: AgentFile): Promise<void> {
    const { status, source } = permissionStore.checkPermission(operation, file.path, file.isVault)
    // What the user has granted for good, they didn't grant to an agent that may follow a stranger.
    const isAsked = status === 'ask-user' || (source === 'granted' && isFork(chat()))
    const answer = isAsked ? await askUser(operation, file) : status
    if (answer === 'denied' || answer === 'deny') throw new Error('Permission denied by user')
  }

  /**
   * What came into the file while the user was asked must not be lost. Nor may a change that is refused
   * for it come into the log: what it was to undo could not be undone any more.
   */
  async function permitChange(operation: FileOperation, file: AgentFile, before?: string) {
    await permit(operation, file)
    if ((await currentContent(file)) !== before) throw new Error(NOTE_HAS_CHANGED)
  }

  /** While a tool waited, its account may have signed out; the files are another's then. */
  function requireRunningTurn(): void {
    if (turns.isOver(turn)) throw new Error('Cancelled')
  }

  const currentContent = ({ isVault, storePath }: AgentFile) =>
    isVault ? notes.read(storePath) : workspaces.readFileText(storePath).catch(() => undefined)

  /** As the agent knew them when it called. What it reads now, it has yet to see. */
  const knownNotes = new Map(turn.knownNotes)

  const chat = () => chats.get(sessionId) ?? { messages: [] }

  /** A text that was read from anything but UTF-8 lacks some letters, and must not be written back. */
  const isWhole = (file: AgentFile, text = '') =>
    isUtf8(storeOf(file), { path: file.storePath, text })

  /** Of the reply that is being written, which stays the same when it goes on later. */
  function replyId(): string {
    const reply = chat().messages.findLast(
      ({ role, turnOutcome }) => role === 'assistant' && !turnOutcome,
    )
    return reply?.id ?? ''
  }

  /**
   * Puts a text in place of what is there; without one, the file goes. Logged first: should the app end
   * now, it can be undone all the same.
   */
  async function change(
    file: AgentFile,
    before: string | undefined,
    after: string | undefined,
    step?: 'undo' | 'redo',
  ): Promise<ToolPathChange> {
    const { path, isVault, storePath } = file
    const isText = !looksBinaryText(before ?? '') && (await isWhole(file, before))
    requireRunningTurn()
    if (isText) {
      const by = { sessionId, replyId: replyId() }
      const entry = { isVault, storePath, before, after, ...by, step }
      const isLogged = await undoLog.add(entry).then(
        () => true,
        () => false,
      )
      requireRunningTurn()
      if (!isLogged) throw new Error(NO_ROOM)
    }
    if (after === undefined) {
      await (isVault ? notes.remove(storePath) : workspaces.deleteFile(storePath))
    } else {
      await (isVault
        ? notes.write(storePath, after, before)
        : workspaces.writeFileText(storePath, after))
    }
    // Of a photo, millions of signs that mean nothing would stand in the chat, and hold it up for minutes.
    if (!isText) return { path, isVault, diffUnavailable: true }
    return { path, isVault, previousContent: before, contentAfter: after ?? '' }
  }

  async function writeInWorkspace(file: AgentFile, content: string): Promise<ToolPathChange> {
    await permit('write', file)
    return change(file, await currentContent(file), content)
  }

  /**
   * The agent gives the whole text of a note: it may replace only one that it knows. It may have meant to
   * make a new one, and the user may have written on while it thought, or before they answered.
   */
  async function writeNote(file: AgentFile, content: string, known: string | undefined) {
    const before = await currentContent(file)
    if (before?.trim() && before !== known) {
      throw new Error(known === undefined ? NOTE_IS_UNKNOWN : NOTE_HAS_CHANGED)
    }
    if (!(await isWhole(file, before))) throw new Error(NOTE_IS_UNREADABLE)
    await permitChange('write', file, before)
    const text = textFromAgent(file.path, content, { before, messages: textsOfUser(chat()) })
    return change(file, before, text)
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
      if (!file.isVault) return writeInWorkspace(file, content)
      const written = await writeNote(file, content, knownNotes.get(file.path))
      const { contentAfter = '' } = written
      knownNotes.set(file.path, contentAfter)
      turn.knownNotes.set(file.path, contentAfter)
      return written
    },

    async edit(file, passage, text, all) {
      if (!file.path) throw new Error('Missing path for edit')
      await refuseFolder(file)
      // Whether a passage stands in a note tells something about it.
      if (passage) await permit('read', file)
      const before = await currentContent(file)
      if (before === undefined) throw new Error('File not found')
      const content = replacePassage(before, passage, text, all)
      // Of the rest, the agent may know nothing.
      return file.isVault ? writeNote(file, content, before) : writeInWorkspace(file, content)
    },

    async read(file) {
      if (!file.path && file.isVault) throw new Error('Missing path for read')
      await refuseFolder(file)
      await permit('read', file)
      const content = await currentContent(file)
      if (content === undefined) {
        // One that the user has moved would come back beside it.
        const lastChange = (await undoLog.planRestore(file))?.change
        if (lastChange && lastChange.after === undefined) throw new Error(FILE_WAS_DELETED)
        // Whoever writes calls into its text often leaves out where the file is.
        const hint = file.isVault ? '' : '. Notes need isVault: true.'
        throw new Error(`File not found${hint}`)
      }
      // A film or a PDF would fill the model's window with signs that mean nothing.
      if (looksBinaryText(content)) throw new Error('This file holds no text that can be read.')
      if (file.isVault) turn.knownNotes.set(file.path, content)
      return content
    },

    async remove(file) {
      if (!file.path) throw new Error('Missing path for delete')
      await refuseFolder(file)
      await permit('delete', file)
      return change(file, await currentContent(file), undefined)
    },

    async restore(file, how) {
      await refuseFolder(file)
      const now = await currentContent(file)
      if (!(await isWhole(file, now))) throw new Error(NOTE_IS_UNREADABLE)
      const plan = await undoLog.planRestore(file, now, how)
      if (!plan && how.redo) throw new Error(NOTHING_TO_REDO)
      if (!plan) {
        // The user isn't asked here, and names tell something, too.
        if (!file.isVault || isFork(chat())) throw new Error(NOTHING_TO_UNDO)
        const there = new Set(await listFilePaths(vault.files))
        const gone = (await undoLog.changedNotes()).filter(
          (path) => !there.has(path) && mayRead(path),
        )
        throw new Error(NOTHING_TO_UNDO + goneNotesHint(gone))
      }
      const { after, step, hint } = plan
      await permitChange(after === undefined ? 'delete' : 'write', file, now)
      return { change: await change(file, now, after, step), hint }
    },

    async list(folder) {
      await permit('list', folder)
      const entries = await storeOf(folder).listFiles(folder.storePath)
      const files = entries.filter((entry) => !entry.isDirectory).map((entry) => entry.path)
      return folder.isVault ? files : files.map(displayPath)
    },

    async search(words) {
      if (!words) throw new Error('Missing words to search for')
      await permit('read', { isVault: true, path: '', storePath: '' })
      const notes = (await listNotes(vault.files)).filter(mayRead)
      const wanted = words.toLowerCase()
      const found: string[] = []
      for await (const texts of readTexts(vault.files, notes)) {
        for (const { path, text } of texts) {
          const lines = linesWith(`${path}\n${text}`, (line) => line.includes(wanted))
          for (const { content } of lines) {
            const start = Math.max(0, content.toLowerCase().indexOf(wanted) - LETTERS_BEFORE)
            found.push(`${path}: ${cutText(content, LONGEST_LINE, start)}`)
          }
        }
      }
      return found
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
