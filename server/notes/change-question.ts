import { randomUUID } from 'node:crypto'
import { isWrittenByUser } from '@/foundation/records/chat-interactions'
import type { AskUserQuestion } from '@/foundation/records/chat-records'
import { cutText } from '@/foundation/values/cut-text'
import { diffLines } from '@/foundation/values/line-diff'
import { withoutReversing } from '@/foundation/values/reversing-letters'
import { textChanges } from '@/vault/text/text-changes'
import type { ToolAnswer, ToolContext } from '../agent/agent-tool'
import type { Questions } from '../agent/questions'
import type { Chat } from '../chats/record'

const AGREED = 'change'

/** So many lines of a long change are shown at each end, and so many letters of a long line. */
const LINES_SHOWN = 6
const LETTERS_SHOWN = 200
/** So many are surely shown on each side of a change. */
const LETTERS_AROUND = 80

const NOBODY_THERE =
  'The user must agree to this change, and can do so only in a chat in the app, while you answer them there. Say what you would change.'
const REFUSED = 'The user has said no to this change. Leave the note as it is.'
const PUT_OFF =
  'Nothing was changed: the user has written instead of answering. If they want the change, call again, and tell them to answer the question.'

/** Only the server can make a question one of these: whatever else an agent asks, it agrees to nothing. */
const questionsAbout = (path: string, { messages, noteQuestions = {} }: Chat) =>
  messages
    .flatMap(({ interactions = [] }) => interactions)
    .filter(({ id }) => noteQuestions[id] === path)

/**
 * What the user has once agreed to holds for this note in this chat. Work for a reminder may have been planned
 * in another one, by an agent that they refused the change there.
 */
export const hasAgreed = (path: string, { chat, task }: ToolContext): boolean =>
  !task?.reminder &&
  questionsAbout(path, chat)
    .flatMap(({ answers = [] }) => answers)
    .some(({ selectedOptionIds }) => selectedOptionIds.includes(AGREED))

/** Shows the user what would change. Fails unless they agree, or gives an answer if they write instead. */
export async function askToChange(
  questions: Questions,
  { path, before, after }: { path: string; before: string; after: string },
  context: ToolContext,
): Promise<ToolAnswer | undefined> {
  const { chat, turn, signal } = context
  // In a messenger, nobody sees the question.
  if (!turn || chat.lane) throw new Error(NOBODY_THERE)
  // A "no" is one to all that the reply would change there.
  if (questionsAbout(path, chat).some(({ turnId }) => turnId === turn.id)) throw new Error(REFUSED)
  const id = randomUUID()
  chat.noteQuestions = { ...chat.noteQuestions, [id]: path }
  const zh = isInChinese(chat)
  const question = questionAbout(path, changedLines(before, after, zh), zh)
  const answer = await questions.ask(turn, [question], signal, id)
  if ('deferred' in answer) return { text: '', error: PUT_OFF, endsTurn: true }
  if (!hasAgreed(path, context)) throw new Error(REFUSED)
  return undefined
}

function questionAbout(path: string, lines: string[], zh: boolean): AskUserQuestion {
  const name = path.replace(/\.md$/i, '')
  const [title, agree, further, refuse] = zh
    ? [
        `要修改笔记「${name}」吗？`,
        '修改',
        '之后在这个对话里再修改这篇笔记，不会再问你。',
        '不修改',
      ]
    : [
        `Change the note “${name}”?`,
        'Change it',
        'Further changes of this note in this chat won’t ask you again.',
        'Leave it as it is',
      ]
  return {
    id: 'note',
    prompt: [title, ...lines].join('\n'),
    options: [
      { id: AGREED, label: agree, description: further },
      { id: 'keep', label: refuse },
    ],
    allowMultiple: false,
    allowOther: false,
  }
}

/** What goes and what comes. The wide signs begin no list, should the question become a message. */
function changedLines(before: string, after: string, zh: boolean): string[] {
  const lines = diffLines(...cutAround(bySentence(before), bySentence(after)))
    .filter(({ type, text }) => type !== 'same' && text.trim())
    .map(({ type, text }) => `${type === 'del' ? '－' : '＋'} ${shortened(text)}`)
  const hidden = lines.splice(LINES_SHOWN, lines.length - 2 * LINES_SHOWN)
  const gone = hidden.filter((line) => line.startsWith('－')).length
  const come = hidden.length - gone
  const rest = zh
    ? `⋯ 另删去 ${gone} 行，加入 ${come} 行`
    : `⋯ more lines: ${gone} go, ${come} come`
  return hidden.length > 0 ? lines.toSpliced(LINES_SHOWN, 0, rest) : lines
}

const TOO_LONG = new RegExp(`.{${2 * LETTERS_SHOWN + 1},}`, 'g')

/**
 * A whole paragraph is a line in a note: nobody would find the word in it that changes. Of a sentence that is
 * too long to be shown, each part is a line: what goes could stand where it is cut.
 */
const bySentence = (text: string) =>
  withoutReversing(text)
    .replace(/(?<=\p{L}[.!?] |[。！？])(?=[^。！？\n])/gu, '\n')
    .replace(TOO_LONG, (sentence) => sentence.replace(/(?<=[,;|，；、]) ?/g, '\n'))

/** Some sentences have no such parts: much that stays the same on one side of a change is a line of its own. */
function cutAround(before: string, after: string): [string, string] {
  let [old, now, place] = ['', '', 0]
  const end = { from: before.length, to: before.length, insert: '' }
  for (const { from, to, insert } of [...textChanges(before, after), end]) {
    const same = before.slice(place, from)
    const parts = [
      same.slice(0, LETTERS_AROUND),
      same.slice(LETTERS_AROUND, -LETTERS_AROUND),
      same.slice(-LETTERS_AROUND),
    ]
    const shared = same.length > 2 * LETTERS_AROUND ? parts.join('⋯\n⋯') : same
    old += shared + before.slice(from, to)
    now += shared + insert
    place = to
  }
  return [old, now]
}

/** Without the mark of a list, which looks like another minus. */
function shortened(line: string): string {
  const text = line.replace(/^\s*[-*+] (?:\[ \] )?/, '')
  return text.length > 2 * LETTERS_SHOWN
    ? `${cutText(text, LETTERS_SHOWN)} ⋯ ${text.slice(-LETTERS_SHOWN)}`
    : text
}

/** Going by the user's last words. A foreign word or two among them say nothing. */
function isInChinese({ messages }: Chat): boolean {
  const written = messages.filter(isWrittenByUser).slice(-5)
  const text = written.map(({ content }) => content).join('\n')
  const count = (letters: RegExp) => text.match(letters)?.length ?? 0
  return count(/\p{Script=Han}/gu) > count(/\p{Script=Latin}+/gu)
}
