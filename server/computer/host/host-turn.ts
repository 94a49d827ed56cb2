import { randomUUID } from 'node:crypto'
import { toChatStreamEvent } from '@/api/turn-events/chat-stream-event'
import type { TurnEventFields } from '@/api/turn-events/turn-events'
import type {
  HarnessActiveTurn,
  HarnessAskRequest,
  HarnessMessage,
  HarnessPermissionRequest,
  HarnessPromptAnswer,
  HarnessTurnEvent,
} from '@/computer/link/harness-records'
import { writeReplies } from '@/engine/reply/reply-writing'
import type { AskUserAnswer } from '@/foundation/records/chat-records'
import type { HostSession } from './host-record'
import { HostRefusal } from './host-refusal'

interface TurnNews {
  onEvent: (event: HarnessTurnEvent['event']) => void
  onPermission: (request: HarnessPermissionRequest) => void
}

interface Prompt {
  requestId: string
  resolve: (answer: HarnessPromptAnswer) => void
}

/** A reply that is being written on a simulated computer, with what it waits for. */
export class HostTurn {
  readonly id = randomUUID()
  readonly streamId = randomUUID()
  private seq = 0
  private permission: HarnessPermissionRequest | undefined
  private question: HarnessAskRequest | undefined
  private prompt: Prompt | undefined
  private readonly stopping = new AbortController()

  constructor(
    readonly session: HostSession,
    readonly reply: HarnessMessage,
    private readonly news: TurnNews,
  ) {}

  get signal(): AbortSignal {
    return this.stopping.signal
  }

  get ids() {
    const { id: turnId, streamId, session, reply } = this
    return { turnId, streamId, sessionId: session.id, messageId: reply.id }
  }

  get state(): HarnessActiveTurn {
    return {
      turnId: this.id,
      streamId: this.streamId,
      assistantMessageId: this.reply.id,
      lastEventSeq: this.seq,
      status: 'running',
      ...(this.permission && { pendingPermission: this.permission }),
      ...(this.question && { pendingAskUser: this.question }),
    }
  }

  /** Writes into the stored reply what the event says of it. */
  write(event: TurnEventFields): void {
    const { reply, session, ids } = this
    const told = toChatStreamEvent({ ...ids, ...event }, session.id)
    if (told) Object.assign(reply, writeReplies([reply], told)[0])
  }

  /** Of the many events of a turn, phones get these. */
  pass(event: TurnEventFields): void {
    switch (event.type) {
      case 'session-preparing':
      case 'response-started':
        this.tell({ type: event.type })
        break
      case 'delta':
        this.tell({ type: 'delta', delta: event.delta })
        break
      case 'tool-start':
      case 'tool-complete':
        this.tell({ type: event.type, tool: event.tool })
    }
  }

  tell(event: HarnessTurnEvent['event']): void {
    this.seq += 1
    this.news.onEvent({ messageId: this.reply.id, seq: this.seq, ...event })
  }

  stop(): void {
    this.stopping.abort()
  }

  async askPermission(request: Omit<HarnessPermissionRequest, 'id'>) {
    this.permission = { id: randomUUID(), ...request }
    this.news.onPermission(this.permission)
    try {
      const answer = await this.waitFor(this.permission.id)
      return answer.kind === 'permission' ? answer.permission : undefined
    } finally {
      this.permission = undefined
    }
  }

  /** Null when the user dismisses the questions. */
  async askUser(questions: HarnessAskRequest['questions']): Promise<AskUserAnswer[] | null> {
    this.question = { id: randomUUID(), questions }
    this.tell({ type: 'ask-user', request: this.question })
    try {
      const answer = await this.waitFor(this.question.id)
      return answer.kind === 'ask-user' && !answer.askUser.cancelled ? answer.askUser.answers : null
    } finally {
      this.question = undefined
      this.tell({ type: 'ask-user-resolved' })
    }
  }

  answer(answer: HarnessPromptAnswer): void {
    const { prompt } = this
    if (prompt?.requestId !== answer.requestId) throw new HostRefusal('not_found')
    this.prompt = undefined
    prompt.resolve(answer)
  }

  private waitFor(requestId: string): Promise<HarnessPromptAnswer> {
    return new Promise((resolve, reject) => {
      this.prompt = { requestId, resolve }
      this.signal.addEventListener('abort', () => reject(this.signal.reason), { once: true })
    })
  }
}
