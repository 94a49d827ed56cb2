import { asBoolean, asText, oneOf } from '@/foundation/values/json-values'
import { listOf, nonEmptyText, orElse, recordReader } from '@/foundation/values/record-reader'
import { textWithout } from './text-without'

/**
 * Should the texts be longer, the oldest change goes. One file has half the room: a journal that gets a line each
 * day would soon drive out what was done to others. Notes and files of chats have as much each, for agents fill a
 * chat with files by the dozen.
 */
const MAX_LETTERS = 500_000

/** So many notes that are gone from their place are told to who looks for one. */
const MAX_NAMED = 10

export interface ChangedFile {
  /** Of the notes, else of the workspace of a chat. */
  isVault: boolean
  /** In its store. */
  storePath: string
}

/** What a reply has made of a file. A text is missing where there was no file, or none is left. */
export interface FileChange extends ChangedFile {
  before?: string
  after?: string
  sessionId: string
  /** Work in the background has an id of its own. */
  replyId: string
  /** It took back the change before it, or an undoing. */
  step?: 'undo' | 'redo'
}

export const readFileChanges = listOf(
  recordReader<FileChange>(
    {
      storePath: nonEmptyText,
      isVault: orElse(asBoolean, false),
      sessionId: orElse(asText, ''),
      replyId: orElse(asText, ''),
    },
    { before: asText, after: asText, step: (value) => oneOf(value, ['undo', 'redo']) },
  ),
)

const isSameFile = (one: ChangedFile, other: ChangedFile) =>
  one.storePath === other.storePath && one.isVault === other.isVault

const lettersOf = (changes: readonly FileChange[]) =>
  changes.reduce((sum, { before = '', after = '' }) => sum + before.length + after.length, 0)

/**
 * The steps of a reply are undone together, unless the user has written something between them. Models also
 * write again what is there: whoever asks for the text before doesn't mean that. Nor do they mean that a file
 * came back which the user had deleted.
 */
export function withChange(changes: readonly FileChange[], change: FileChange): FileChange[] {
  const last = changes.findLast((other) => isSameFile(other, change))
  const isBroughtBack = !change.step && !change.before?.trim() && last?.after === change.after
  if (last && isBroughtBack) return [...changes]
  const isNextStep = last?.replyId === change.replyId && last.after === change.before
  const joined =
    isNextStep && !last.step && !change.step
      ? changes.map((other) => (other === last ? { ...last, after: change.after } : other))
      : [...changes, change]
  const all = joined.filter(({ step, before, after }) => step || before !== after)
  const alike = all.filter(({ isVault }) => isVault === change.isVault)
  // The newest stays, however long it is.
  const older = alike.slice(0, -1)
  while (lettersOf(older) > MAX_LETTERS) older.splice(placeOfNextToGo(older), 1)
  const others = all.filter(({ isVault }) => isVault !== change.isVault)
  return [...others, ...older, ...alike.slice(-1)]
}

/** Always the oldest of its file: undoing must not pass over a change to the one before it. */
function placeOfNextToGo(changes: readonly FileChange[]): number {
  const letters = new Map<string, number>()
  for (const change of changes) {
    const { storePath } = change
    letters.set(storePath, (letters.get(storePath) ?? 0) + lettersOf([change]))
  }
  const takesHalf = ({ storePath }: FileChange) => (letters.get(storePath) ?? 0) > MAX_LETTERS / 2
  return Math.max(0, changes.findIndex(takesHalf))
}

/** The files of a deleted chat are gone; the user's notes have only been changed there. */
export const withoutChat = (changes: readonly FileChange[], chatId: string): FileChange[] =>
  changes.filter(({ isVault, sessionId }) => isVault || sessionId !== chatId)

/**
 * What can be taken back next: the last change that stands, and the last undoing, which took back `undone`. Once
 * something else is changed, an undoing is a change like others: who goes further back finds what it took away.
 */
export function stepsOf(file: ChangedFile, changes: readonly FileChange[]) {
  const standing: FileChange[] = []
  let undoings: { gone: FileChange[]; by: FileChange }[] = []
  for (const change of changes.filter((other) => isSameFile(other, file))) {
    if (change.step === 'undo') {
      undoings.push({ gone: standing.splice(-1), by: change })
    } else if (change.step) {
      standing.push(change)
      undoings = undoings.slice(0, -1)
    } else {
      standing.push(...undoings.toReversed().flatMap(({ gone }) => gone))
      standing.push(...undoings.map(({ by }) => by), change)
      undoings = []
    }
  }
  const { gone: [undone] = [], by } = undoings.at(-1) ?? {}
  return { undo: standing.at(-1), redo: by, undone }
}

export interface RestoreOptions {
  /** Takes the last undoing back. */
  redo?: boolean
  /** What the user has written since goes, too. */
  anyway?: boolean
}

/** What becomes of a file whose last change, or last undoing, is taken back. The hint is for the model. */
export function planRestore(
  file: ChangedFile,
  changes: readonly FileChange[],
  now?: string,
  { redo = false, anyway = false }: RestoreOptions = {},
) {
  const left = changes.findLast((other) => isSameFile(other, file))?.after
  // Its user has deleted it, and wants it back first. The next call undoes a change.
  if (!now?.trim() && left?.trim()) return { after: left, hint: WAS_GONE }

  const steps = stepsOf(file, changes)
  // The undoing has left what the user had written: they may want that to go, too.
  const isUnfinished = steps.undone?.before !== steps.redo?.after
  const rest = anyway && !redo && isUnfinished ? steps.undone : undefined
  const change = rest ?? (redo ? steps.redo : steps.undo)
  if (!change) return undefined
  const after = anyway ? change.before : textWithout(change, now)
  const hint = now?.trim() && after !== change.before ? WORDS_STAY : ''
  const step = redo ? ('redo' as const) : ('undo' as const)
  return { change, after, hint, step: rest ? undefined : step }
}

const WAS_GONE =
  ' It was gone, and is back as an agent last left it, without what the user has written since. To go further back, call again.'

/** Who isn't told would call again, and undo what was done before. */
const WORDS_STAY =
  ' What the user has changed there since still stands. Read it: if words that were to go are among it, edit them out.'

export const NOTHING_TO_REDO =
  'No undoing is left to take back. To find what was undone earlier, call without redo, again and again.'

/** Notes whose changes can be undone, the newest first. */
export const changedNotes = (changes: readonly FileChange[]): string[] =>
  [
    ...new Set(changes.toReversed().flatMap((change) => (change.isVault ? change.storePath : []))),
  ].filter((storePath) => planRestore({ isVault: true, storePath }, changes))

/** For the model, which knows a note by its new name only. */
export const goneNotesHint = (paths: readonly string[]): string =>
  paths.length > 0
    ? ` These were changed, and have been renamed, moved or deleted since: ${paths.slice(0, MAX_NAMED).join(', ')}. If the user means one of them, call with its name: its text comes back under it, and with each further call an earlier one.`
    : ''

/**
 * Those by replies that have left the chat since, as its user has written a message anew: as far as one
 * after the other can be undone.
 */
export function unseenChanges(
  changes: readonly FileChange[],
  chatId: string,
  isGone: (replyId: string) => boolean,
): FileChange[] {
  const isUnseen = ({ sessionId, replyId }: FileChange) => sessionId === chatId && isGone(replyId)
  const withUndoings = [...changes]
  return changes
    .filter(isUnseen)
    .toReversed()
    .filter((change) => {
      const isNext = stepsOf(change, withUndoings).undo === change
      if (isNext) withUndoings.push({ ...change, step: 'undo' })
      return isNext
    })
    .toReversed()
}

/** For the model, which sees nothing of them: the file of each change, and its tool to undo one. */
export function unseenChangesPrompt(paths: readonly string[], restore: string): string {
  const files = [...new Set(paths)].map((path) => {
    const times = paths.filter((other) => other === path).length
    return times > 1 ? `${path} (call ${restore} ${times} times)` : path
  })
  return `The user has written a message anew, and your reply to it is gone. What it did to these files still stands: ${files.join(', ')}. If it is to be done anew, call ${restore} first, to begin from the earlier text.`
}
