import { historyFor, messagesRepliedTo } from '@/engine/free-chat/reply-debt'
import { formatReplayMessages, RESULTS_ORIGIN } from '@/engine/replay/format'
import { stripThinking } from '@/engine/reply/thinking-text'
import { applyImageReplayStrategy } from '@/foundation/models/image-replay'
import { type ModelMessage, toOpenAiMessages } from '@/foundation/models/model-messages'
import { stampUserMessages } from '@/foundation/models/time-for-model'
import { askAnswersLine } from '@/foundation/records/ask-user-questions'
import type { AskUserQuestion, ChatMessage } from '@/foundation/records/chat-records'
import type { MediaStore } from '../core/state/media-store'

/** Older messages beyond this are left out; it fits into the context of today's models. */
const MAX_LETTERS = 120_000

/** So long can the user ask about a picture. It goes out with each message, and an orbel's chat never ends. */
const MAX_PICTURE_TURNS = 10

interface Transcript {
  accountId: string
  messages: ChatMessage[]
  /** Messages that get replies of their own later. */
  unanswered?: string[]
  /** Questions of the server's own, which have no line in the chat. */
  noteQuestions?: Record<string, string>
}

/**
 * The chat as the model reads it, up to the reply that is being written. With the user's time zone, it
 * also reads when each of their messages was sent.
 */
export function modelHistory(
  chat: Transcript,
  reply: Pick<ChatMessage, 'id' | 'replyToMessageIds'>,
  media: MediaStore,
  timezone?: string,
): ModelMessage[] {
  const { unanswered = [] } = chat
  const { replyToMessageIds = [] } = reply
  const before = chat.messages.slice(
    0,
    chat.messages.findIndex(({ id }) => id === reply.id),
  )
  const said = before.map((message) =>
    withRefusedEdits(withAnswers(chat, withQuote(chat, message))),
  )
  const recent = newest(formatReplayMessages(historyFor(replyToMessageIds, said, unanswered)))
  const windowTurns = turnsWithPictures(recent, before)
  const shown = applyImageReplayStrategy(recent, 'rolling-window', { windowTurns })
  const messages = shown.map((message) => ({
    ...message,
    images: message.images?.map((image) => {
      const file = image.ref ? media.find(chat.accountId, image.ref) : undefined
      return file ? { ...image, base64: Buffer.from(file.bytes).toString('base64') } : image
    }),
  }))
  return toOpenAiMessages(timezone ? stampUserMessages(messages, timezone) : messages)
}

/** What was asked, with what there was to choose from. */
const askedLine = (questions: AskUserQuestion[]) =>
  questions
    .map(({ prompt, options }) => `${prompt} (${options.map(({ label }) => label).join(' / ')})`)
    .join(' · ')

/**
 * A question's line in the chat tells the first thing that was asked; all of it stands on its card, with the
 * answers. Those that came as a message of their own say nothing without the question.
 */
function withAnswers({ noteQuestions = {} }: Transcript, message: ChatMessage): ChatMessage {
  const { interactions = [], toolExecutions } = message
  const lines = interactions
    .filter(
      ({ id, kind, status }) => kind === 'ask' && status !== 'cancelled' && !noteQuestions[id],
    )
    .map(({ questions, answers, answerMessageId }) =>
      answers && !answerMessageId ? askAnswersLine(questions, answers) : askedLine(questions),
    )
  return {
    ...message,
    toolExecutions: toolExecutions?.map((tool) =>
      tool.toolName === 'ask.user' && tool.status === 'success'
        ? { ...tool, summary: lines.shift() ?? tool.summary }
        : tool,
    ),
  }
}

/** The user may agree only now to what they were asked: those words stand nowhere else. */
const withRefusedEdits = (message: ChatMessage): ChatMessage => ({
  ...message,
  toolExecutions: message.toolExecutions?.map((tool) =>
    /^vault\.(?:edit|restore)$/.test(tool.toolName) && tool.error
      ? { ...tool, summary: `${tool.error} ${tool.arguments}` }
      : tool,
  ),
})

function withQuote({ messages }: Transcript, message: ChatMessage): ChatMessage {
  const quoted = messages.find(({ id }) => id === message.quoteMessageId)
  if (!quoted) return message
  const quote = stripThinking(quoted.content).slice(0, 500).replace(/^/gm, '> ')
  return { ...message, content: `${quote}\n\n${message.content}` }
}

/**
 * How many of the user's newest messages keep their pictures: they go on asking about the last ones, and
 * compare them with those just before. One that the model could not answer may be refused each time.
 */
function turnsWithPictures(messages: ChatMessage[], chat: ChatMessage[]): number {
  const questions = messages.filter(({ role }) => role === 'user').slice(-MAX_PICTURE_TURNS)
  const newest = questions.findLastIndex(({ images }) => images?.length)
  const refused = messagesRepliedTo(chat, ({ turnOutcome }) => turnOutcome === 'error')
  const isRefused = refused.has(questions[newest]?.id ?? '')
  return newest < 0 || isRefused ? 2 : questions.length - newest + 1
}

/** The question stays, also when the reply to it goes on with what was found. */
function newest(messages: ChatMessage[]): ChatMessage[] {
  let letters = 0
  const first = messages.findLastIndex(({ content }) => {
    letters += content.length
    return letters > MAX_LETTERS
  })
  const question = messages.findLastIndex(
    ({ role, origin }) => role === 'user' && origin !== RESULTS_ORIGIN,
  )
  return messages.slice(Math.max(0, Math.min(first + 1, question)))
}
