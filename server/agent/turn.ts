import { randomUUID } from 'node:crypto'
import { toChatStreamEvent } from '@/api/turn-events/chat-stream-event'
import {
  type EngineTurnEvent,
  isTerminalEngineTurnEvent,
  type TurnEventFields,
} from '@/api/turn-events/turn-events'
import { writeReplies } from '@/engine/reply/reply-writing'
import type { AskUserRequest } from '@/foundation/records/chat-records'
import type { Chat, StoredMessage } from '../chats/record'
import type { ChatStore } from '../chats/store'

type TurnEvent = EngineTurnEvent & { seq: number }

/** Should the server end now, it must know which tools have run: they would run again. */
const isToolRun = ({ type }: TurnEvent) => type === 'tool-start' || type === 'tool-complete'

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
    /** What it answers. */
    readonly userMessage: StoredMessage,
    /** The message being written; a long reply may go on in another one. */
    public reply: StoredMessage,
    private readonly chats: ChatStore,
  ) {}

  get signal(): AbortSignal {
    return this.stopping.signal
  }

  get lastSeq(): number {
    return this.events.length
  }

  get hasEnded(): boolean {
    return isTerminalEngineTurnEvent(this.events.at(-1))
  }

  stop(outcome: 'stopped' | 'interrupted'): void {
    this.stopping.abort(outcome)
  }

  /** Stops the reply unless it is over, and waits until it is written. */
  async end(outcome: 'stopped' | 'interrupted'): Promise<void> {
    if (!this.hasEnded) this.stop(outcome)
    await this.finished
  }

  readonly emit = (fields: TurnEventFields): void => {
    const event: TurnEvent = {
      turnId: this.id,
      streamId: this.streamId,
      sessionId: this.chat.id,
      messageId: this.reply.id,
      seq: this.events.length + 1,
      ...fields,
    }
    this.write(event)
    this.events.push(forDevices(event))
    for (const wake of [...this.followers]) wake()
  }

  /** The stored reply and the events always agree, so that a device may begin with either. */
  private write(event: TurnEvent): void {
    const { chat, chats, reply } = this
    const told = toChatStreamEvent(event, chat.id)
    const [written = reply, next] = told ? writeReplies([reply], told) : []
    if (written !== reply) chats.changed(chat, Object.assign(reply, written))
    if (next) this.reply = chats.add(chat, next)
    if (isToolRun(event) || isTerminalEngineTurnEvent(event)) chats.writeNow()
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

/** What a tool found is for the model alone: it may be a whole file. */
function forDevices(event: TurnEvent): TurnEvent {
  if (event.type === 'tool-complete') {
    const { result: _, ...tool } = event.tool
    return { ...event, tool }
  }
  return event.type === 'error' ? { ...event, toolExecutions: undefined } : event
}
