import { randomUUID } from 'node:crypto'
import type { EngineTurnEvent } from '@/api/turn-events/turn-events'
import type { AskUserRequest } from '@/foundation/records/chat-records'
import type { Chat, StoredMessage } from '../chats/chat-record'

type Identity = 'turnId' | 'streamId' | 'sessionId' | 'messageId' | 'seq'
type FieldsOf<Event> = Event extends unknown ? Omit<Event, Identity> : never

/** An event as the agent tells it; its turn adds who, where and which number. */
export type TurnEventFields = FieldsOf<EngineTurnEvent>

type TurnEvent = EngineTurnEvent & { seq: number }

/** A running reply. Its events are numbered, so that a device that lost some can ask for them. */
export class Turn {
  readonly id = randomUUID()
  readonly streamId = randomUUID()
  /** The question that the reply waits for. */
  question: AskUserRequest | undefined
  /** Settles when the reply has its last event. */
  finished: Promise<void> = Promise.resolve()
  private readonly events: TurnEvent[] = []
  private readonly followers = new Set<() => void>()
  private readonly stopping = new AbortController()

  constructor(
    readonly chat: Chat,
    /** The message being written; a long reply may go on in another one. */
    public reply: StoredMessage,
  ) {}

  get signal(): AbortSignal {
    return this.stopping.signal
  }

  get lastSeq(): number {
    return this.events.length
  }

  get hasEnded(): boolean {
    const type = this.events.at(-1)?.type
    return type === 'done' || type === 'error'
  }

  stop(outcome: 'stopped' | 'interrupted'): void {
    this.stopping.abort(outcome)
  }

  emit(fields: TurnEventFields): void {
    this.events.push({
      turnId: this.id,
      streamId: this.streamId,
      sessionId: this.chat.id,
      messageId: this.reply.id,
      seq: this.events.length + 1,
      ...fields,
    } as TurnEvent)
    for (const wake of [...this.followers]) wake()
  }

  /** All events after the given one, as they come, until the turn ends. */
  async *follow(afterSeq: number, signal: AbortSignal): AsyncGenerator<TurnEvent> {
    for (let next = afterSeq; !signal.aborted; next++) {
      while (next >= this.events.length) {
        if (this.hasEnded || signal.aborted) return
        await this.nextEvent(signal)
      }
      const event = this.events[next]
      if (event) yield event
    }
  }

  private nextEvent(signal: AbortSignal): Promise<void> {
    return new Promise((resolve) => {
      const wake = () => {
        this.followers.delete(wake)
        signal.removeEventListener('abort', wake)
        resolve()
      }
      this.followers.add(wake)
      signal.addEventListener('abort', wake)
    })
  }
}
