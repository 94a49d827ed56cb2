import { randomUUID } from 'node:crypto'
import { untilAborted } from '@/foundation/async/until-aborted'
import {
  formatAskAnswersForModel,
  parseAskUserQuestions,
} from '@/foundation/records/ask-user-questions'
import { upsertInteraction } from '@/foundation/records/chat-interactions'
import type {
  AskUserAnswer,
  AskUserQuestion,
  AskUserRequest,
  ChatInteraction,
} from '@/foundation/records/chat-records'
import type { Chat, StoredMessage } from '../chats/record'
import type { ChatStore } from '../chats/store'
import type { AgentTool, ToolAnswer } from './agent-tool'
import type { Turn } from './turn'

type Answer = { answers: AskUserAnswer[] } | { cancelled: true } | { deferred: true }

/** Questions of agents: each is kept with its message, and some have a turn waiting for them. */
export class Questions {
  private readonly waiting = new Map<string, (answer: Answer) => void>()

  constructor(private readonly chats: ChatStore) {}

  /** Asks the user and waits, for as long as they take. */
  readonly tool: AgentTool = {
    name: 'ask.user',
    description:
      'Ask the user one or more multiple-choice questions and wait for the answers. Only for decisions that change what you do next; never for secrets.',
    parameters: {
      type: 'object',
      required: ['questions'],
      properties: {
        questions: {
          type: 'array',
          description: '1 to 8 questions; a single decisive one is best.',
          items: {
            type: 'object',
            required: ['prompt', 'options'],
            properties: {
              id: { type: 'string' },
              prompt: { type: 'string' },
              allowMultiple: { type: 'boolean' },
              allowOther: { type: 'boolean' },
              options: {
                type: 'array',
                description: '2 to 6 options',
                items: {
                  type: 'object',
                  required: ['id', 'label'],
                  properties: {
                    id: { type: 'string' },
                    label: { type: 'string' },
                    description: { type: 'string' },
                  },
                },
              },
            },
          },
        },
      },
    },
    announce: (args) => parseAskUserQuestions(args)[0]?.prompt,
    run: async (args, { turn, signal }): Promise<ToolAnswer> => {
      if (!turn) throw new Error('Nobody is there to answer: this runs in the background.')
      const answer = await this.ask(turn, parseAskUserQuestions(args), signal)
      // The answer will come as a message of its own.
      if ('deferred' in answer) return { text: '', endsTurn: true }
      if ('cancelled' in answer) throw new Error('User cancelled the question.')
      return { text: formatAskAnswersForModel(answer.answers) }
    },
  }

  /** Puts questions below the reply and waits for the answers. They may also come later, as a message. */
  async ask(
    turn: Turn,
    questions: AskUserQuestion[],
    signal: AbortSignal,
    id: string = randomUUID(),
  ): Promise<Answer> {
    const createdAt = new Date().toISOString()
    const asked = { id, questions, createdAt, deferrable: true }
    this.keep(turn.chat, turn.reply, { ...asked, kind: 'ask', status: 'pending', turnId: turn.id })
    return this.hold(turn, asked, signal)
  }

  /** Tells the devices what the reply waits for, and waits with it. */
  async hold(
    turn: Turn,
    request: Omit<AskUserRequest, 'sessionId' | 'messageId'>,
    signal: AbortSignal,
  ): Promise<Answer> {
    turn.question = { ...request, sessionId: turn.chat.id, messageId: turn.reply.id }
    turn.emit({ type: 'ask-user', request: turn.question })
    try {
      return await this.waitFor(request.id, signal)
    } finally {
      turn.question = undefined
      turn.emit({ type: 'ask-user-resolved', requestId: request.id })
    }
  }

  /** Writes the interaction into its message. */
  keep(chat: Chat, message: StoredMessage, interaction: ChatInteraction): void {
    message.interactions = upsertInteraction(message.interactions, interaction)
    this.chats.changed(chat, message)
  }

  /** Hands the answer to the turn that waits for it; false when none does. */
  resolve(interactionId: string, answer: Answer): boolean {
    const resolve = this.waiting.get(interactionId)
    resolve?.(answer)
    return resolve !== undefined
  }

  private waitFor(id: string, signal: AbortSignal): Promise<Answer> {
    const answer = new Promise<Answer>((resolve) => this.waiting.set(id, resolve))
    return untilAborted(answer, signal).finally(() => this.waiting.delete(id))
  }
}
