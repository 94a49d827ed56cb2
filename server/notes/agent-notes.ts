import { createHash } from 'node:crypto'
import { goneNotesHint, NOTHING_TO_REDO } from '@/engine/file-changes'
import { contentArgument, isYes } from '@/engine/turn/tool-call-chunks'
import { isFork, textsOfUser } from '@/foundation/records/chat-interactions'
import { cutText } from '@/foundation/values/cut-text'
import type { JsonObject } from '@/foundation/values/json-values'
import { diffLines } from '@/foundation/values/line-diff'
import { replacePassage } from '@/foundation/values/replace-passage'
import { misleads } from '@/foundation/values/reversing-letters'
import { textFromAgent } from '@/vault/text/text-from-agent'
import type { ToolAnswer, ToolContext } from '../agent/agent-tool'
import type { Questions } from '../agent/questions'
import type { UndoLog } from '../agent/undo-log'
import type { Chat } from '../chats/record'
import { notePathParts } from '../miniprog/program/program-manifest'
import { PROGRAM_DATA, PROGRAMS } from '../miniprog/program/program-store'
import type { VaultFiles } from '../sync/vault-files'
import { askToChange, hasAgreed } from './change-question'

const MAX_LINE = 160
/** Of a long paragraph, so much is told before the word that was looked for. */
const LETTERS_BEFORE = 40
const MAX_NEWEST = 10
/** So many texts of its agent a chat keeps in mind; to change an older one, the agent asks. */
const MAX_OWN = 300
/** Longer notes are not told again after each change. */
const MAX_TOLD = 2000

const NOT_YOURS =
  'There is a note of this name. To change it, call vault.edit; for a new one, choose another name.'

const ONLY_ADDING =
  'There is a note of this name. Here you can only add notes: choose another name.'

const NOTHING_TO_UNDO =
  'There is nothing more to undo: no agent in the cloud has changed a note of this name before. What one on a device has changed can be undone there: in a new chat on that device, with “Cloud chat” off.'

const CHANGED_MEANWHILE = 'The note has changed while the user was asked. Call again.'

type ChangingTool = 'vault.write' | 'vault.edit'

/** Nothing for a path in the folders of mini programs, which have rules of their own. */
export function notePath({ path }: JsonObject): string | undefined {
  const parts = notePathParts(path) ?? []
  const isProgram = parts[0] === PROGRAMS || parts[0] === PROGRAM_DATA
  const isPlain = parts.every((part) => !part.startsWith('.') && !misleads(part))
  return isPlain && !isProgram && /.\.md$/i.test(parts.at(-1) ?? '') ? parts.join('/') : undefined
}

/** What a call makes of the text of a note or of a program's file. */
export function textAfter(
  tool: ChangingTool,
  args: JsonObject,
  { path, before, chat }: { path: string; before?: string; chat: Chat },
): string {
  const text =
    tool === 'vault.edit'
      ? replacePassage(
          before ?? '',
          String(args.passage ?? ''),
          // Some models name it as for vault.write.
          contentArgument({ content: args.text ?? args.content }),
          isYes(args.all),
        )
      : contentArgument(args)
  return textFromAgent(path, text, { before, messages: textsOfUser(chat) })
}

const notesIn = (files: VaultFiles) =>
  files.list().filter(({ path }) => notePath({ path }) !== undefined)

const found = (path: string, line = '', start = 0) =>
  `- ${path}: ${cutText(line, MAX_LINE, start).trim()}`

/** Each with the first line that holds one of the words. */
export function findNotes(files: VaultFiles, words: string[]): string[] {
  return notesIn(files).flatMap(({ path }) => {
    const lines = [path, ...(files.readText(path) ?? '').split('\n')]
    const isHit = (text: string, word: string) => text.toLowerCase().includes(word)
    if (!words.every((word) => lines.some((line) => isHit(line, word)))) return []
    const line = lines.slice(1).find((text) => words.some((word) => isHit(text, word))) ?? ''
    const places = words.map((word) => line.toLowerCase().indexOf(word)).filter((at) => at >= 0)
    return found(path, line, Math.max(0, Math.min(...places) - LETTERS_BEFORE))
  })
}

/** Each with its first line below the title. "What's on today?" stands nowhere word for word. */
export const newestNotes = (files: VaultFiles): string[] =>
  notesIn(files)
    .sort((a, b) => b.syncSeq - a.syncSeq)
    .slice(0, MAX_NEWEST)
    .map(({ path }) => {
      const lines = (files.readText(path) ?? '').split('\n')
      return found(
        path,
        lines.find((text) => /^[^#]*[\p{L}\p{N}]/u.test(text)),
      )
    })

/** Fails where it isn't UTF-8: written back, what can't be read would be lost. */
const wholeText = (bytes: Uint8Array | undefined) =>
  bytes && new TextDecoder('utf-8', { fatal: true }).decode(bytes)

/** How lines end is nobody's words. */
const withPlainEnds = (text = '') => text.replaceAll('\r\n', '\n')

interface ChangedNote {
  path: string
  files: VaultFiles
  questions: Questions
  undoLog: UndoLog
  context: ToolContext
}

/**
 * Adds a note or lines to one, or changes what the agent has written. Before anything else goes, the user
 * must agree: whoever misleads an agent must not spoil what they have written.
 */
export async function changeNote(
  tool: ChangingTool,
  args: JsonObject,
  target: ChangedNote,
): Promise<ToolAnswer> {
  const { path, files, questions, undoLog, context } = target
  const { chat } = context
  const bytes = files.read(path)
  if (!bytes && tool === 'vault.edit') {
    throw new Error('There is no such note. vault.search finds them.')
  }
  const before = wholeText(bytes)
  const after = textAfter(tool, args, { path, before, chat })
  const isOwn = isOwnText(chat, path, before)
  const [from, to] = [withPlainEnds(before), withPlainEnds(after)]
  if (!isOwn && isFork(chat)) throw new Error(ONLY_ADDING)
  if (!isOwn && losesWords(from, to)) {
    if (tool === 'vault.write') throw new Error(NOT_YOURS)
    if (!hasAgreed(path, context)) {
      const unanswered = await askToChange(questions, { path, before: from, after: to }, context)
      // Meanwhile, the note may have changed.
      return unanswered ?? changeNote(tool, args, target)
    }
  }
  undoLog.add(context, { isVault: true, storePath: path, before, after })
  files.write(path, after)
  if (isOwn) keepAsOwn(chat, path, after)
  const now = tool === 'vault.edit' ? nowReads(after) : ''
  return { text: `${bytes ? 'Changed' : 'Added'} ${path}.${now}`, summary: path }
}

/** The user writes there, too: an agent would tell what it remembers. */
const nowReads = (text: string) => (text.length <= MAX_TOLD ? ` It now reads:\n\n${text}` : '')

/**
 * Puts a note back as it was before an agent last changed it, or takes that back. What the user has written
 * since stays, unless they agree that it goes.
 */
export async function restoreNote(args: JsonObject, target: ChangedNote): Promise<ToolAnswer> {
  const { path, files, questions, undoLog, context } = target
  const { chat } = context
  const how = { redo: isYes(args.redo), anyway: isYes(args.anyway) }
  const file = { isVault: true, storePath: path }
  const before = wholeText(files.read(path))
  const plan = undoLog.planRestore(chat, file, before, how)
  if (!plan && how.redo) throw new Error(NOTHING_TO_REDO)
  if (!plan) {
    const gone = undoLog.changedNotes(chat).filter((note) => !files.read(note))
    throw new Error(NOTHING_TO_UNDO + goneNotesHint(gone))
  }
  const { change: undone, after, step, hint } = plan
  // What undoing and redoing bring back may be the user's words. Mini programs are the agents' own work.
  const isOfAgents =
    !notePath({ path }) ||
    isOwnText(chat, path, before) ||
    (!undone?.step && (!how.anyway || before === undone?.after))
  const change = { path, before: withPlainEnds(before), after: withPlainEnds(after) }
  if (!isOfAgents && losesWords(change.before, change.after) && !hasAgreed(path, context)) {
    const unanswered = await askToChange(questions, change, context)
    if (unanswered) return unanswered
    if (files.readText(path) !== before) throw new Error(CHANGED_MEANWHILE)
  }
  undoLog.add(context, { ...file, before, after, step })
  if (after !== undefined) files.write(path, after)
  // Where there is no note, a folder may have its name.
  else if (before !== undefined) files.remove(path)
  const done =
    after === undefined ? `Removed ${path}.` : `Restored ${path}.${hint}${nowReads(after)}`
  return { text: done, summary: path }
}

const losesWords = (before: string, after: string) =>
  diffLines(before, after).some(({ type, text }) => type === 'del' && text.trim())

const hashOf = (path: string, text: string) =>
  createHash('sha256').update(`${path}\n${text}`).digest('base64url')

/** Whether nobody else has written there. */
const isOwnText = ({ ownTexts = [] }: Chat, path: string, text: string | undefined) =>
  text === undefined || ownTexts.includes(hashOf(path, text))

function keepAsOwn(chat: Chat, path: string, text: string): void {
  chat.ownTexts = [...(chat.ownTexts ?? []), hashOf(path, text)].slice(-MAX_OWN)
}
