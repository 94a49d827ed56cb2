import { randomUUID } from 'node:crypto'
import type { TurnEventFields } from '@/api/turn-events/turn-events'
import type {
  HarnessMessage,
  HarnessPromptAnswer,
  HarnessSubmitInput,
  HarnessSubmitResult,
} from '@/computer/link/harness-records'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { modelHistory } from '../../agent/model-history'
import { runAgent } from '../../agent/run-agent'
import { MAX_IMAGES } from '../../chats/message-images'
import type { ServerCore } from '../../core/server-core'
import { creditsFor } from '../../model/credits'
import type { HostAgent } from './host-agent'
import type { HostSession } from './host-record'
import { HostRefusal } from './host-refusal'
import { hostTools } from './host-tools'
import { HostTurn } from './host-turn'
import type { SimulatedHost } from './simulated-host'

const SYSTEM_PROMPT =
  "You are the agent on the user's own computer; they talk to you from their phone. Answer in their language, in markdown that reads well on a small screen. Files that you write with file_write appear below your answer."

/** A growing reply is written with all that the computer has, so not with every word. */
const KEEP_REPLY_MS = 1000

interface TurnStart extends Pick<HarnessSubmitInput, 'reasoningEffort' | 'modelId'> {
  /** The reply that goes on. */
  continued?: HarnessMessage
}

/** What the phones have the agent of a simulated computer do. */
export class HostTurns implements HostAgent {
  private readonly running = new Map<string, HostTurn>()
  /** Slots that tasks take which no phone sees. */
  private occupied = 0
  private keeping: NodeJS.Timeout | undefined

  constructor(
    private readonly core: ServerCore,
    private readonly accountId: string,
    private readonly host: SimulatedHost,
  ) {}

  get usedSlots(): number {
    return this.running.size + this.occupied
  }

  of(session: HostSession): HostTurn | undefined {
    return this.running.get(session.id)
  }

  occupy(ms: number): void {
    const taken = Math.max(0, this.host.record.maxConcurrentChatTurns - this.usedSlots)
    const take = (count: number) => {
      this.occupied += count
      this.host.patch({})
    }
    take(taken)
    setTimeout(() => take(-taken), ms).unref()
  }

  respond(session: HostSession, answer: HarnessPromptAnswer): void {
    const turn = this.of(session)
    if (!turn) throw new HostRefusal('not_found')
    turn.answer(answer)
    // Another phone may show the same question.
    setImmediate(() => this.host.sendView(session))
  }

  submit(phoneId: string, input: HarnessSubmitInput): HarnessSubmitResult {
    const session = this.host.session(input.sessionId)
    const intentId = input.intentId ?? randomUUID()
    const known = session.taken[intentId]
    if (known) {
      // The phone asks again also when it could not be written.
      this.host.save()
      return known
    }
    this.checkImages(input)

    const { revision, freeChat } = session
    const told = { sessionId: session.id, intentId }
    const running = this.of(session)
    if (running && !freeChat) {
      const blockedByTurnId = running.id
      return { status: 'pending', reason: 'session_busy', blockedByTurnId, revision, ...told }
    }
    if (!running && this.usedSlots >= this.host.record.maxConcurrentChatTurns) {
      return { status: 'pending', reason: 'harness_busy', revision, ...told }
    }
    const isNews = (change: HostSession['changes'][number]) =>
      change.by !== phoneId && change.revision > input.expectedRevision
    if (session.changes.some(isNews)) return { status: 'conflict', revision, ...told }

    // Another phone that shows the task must not see a reply without its question.
    setImmediate(() => this.host.sendView(session))
    const result = this.accept(session, phoneId, input, running)
    session.taken[intentId] = { ...result, ...told }
    this.host.save()
    return session.taken[intentId]
  }

  private accept(
    session: HostSession,
    phoneId: string,
    input: HarnessSubmitInput,
    running: HostTurn | undefined,
  ): Omit<HarnessSubmitResult, 'sessionId' | 'intentId'> {
    const { rewindFromMessageId, continueAssistantMessageId, content, images } = input
    if (rewindFromMessageId) this.host.rewind(session, phoneId, rewindFromMessageId)
    const continued = session.messages.find(({ id }) => id === continueAssistantMessageId)
    const question = continued
      ? undefined
      : this.host.addMessage(session, phoneId, {
          role: 'user',
          content,
          ...(images?.length && { images }),
        })
    const userMessageId = question?.id
    if (running) {
      session.unanswered.push(userMessageId ?? '')
      return { status: 'inserted', revision: session.revision, userMessageId }
    }
    const turn = this.start(session, phoneId, { ...input, continued })
    return {
      status: 'accepted',
      revision: session.revision,
      userMessageId,
      turnId: turn.id,
      streamId: turn.streamId,
      assistantMessageId: turn.reply.id,
    }
  }

  private checkImages({ images = [], modelId }: HarnessSubmitInput): void {
    if (images.length === 0) return
    const model = this.host.record.models.find(({ id }) => id === modelId)
    if (model?.supportsVision === false) throw new HostRefusal('vision_unsupported')
    if (images.some(({ ref }) => !this.core.media.find(this.accountId, ref))) {
      throw new HostRefusal('image_unavailable')
    }
    if (images.length > MAX_IMAGES) {
      throw new HostRefusal('TOO_MANY_IMAGES', { maxImages: MAX_IMAGES })
    }
  }

  private start(session: HostSession, phoneId: string, start: TurnStart): HostTurn {
    const { continued, modelId } = start
    if (modelId) session.modelId = modelId
    const speakerOrbelId = this.host.speakerOf(session)
    const reply =
      continued ??
      this.host.addMessage(session, phoneId, {
        role: 'assistant',
        content: '',
        ...(speakerOrbelId && { speakerOrbelId }),
      })
    for (const end of ['turnOutcome', 'streamError', 'finishTime'] as const) delete reply[end]

    const { id: sessionId } = session
    const turn: HostTurn = new HostTurn(session, reply, {
      onEvent: (event) => this.host.tell('turn.event', { sessionId, event }, sessionId),
      onPermission: (request) =>
        this.host.tell('prompt.permission', { sessionId, turnId: turn.id, request }, sessionId),
    })
    this.running.set(sessionId, turn)
    // The phone must hear that the turn was taken before it hears of the turn.
    setImmediate(() => void this.run(turn, phoneId, start))
    return turn
  }

  private async run(turn: HostTurn, phoneId: string, start: TurnStart): Promise<void> {
    const { session, reply, signal, ids } = turn
    const { model, media } = this.core
    this.host.patchSession(session)
    // The model also reads what the reply itself holds, for it may go on: the end is a mark after it.
    const messages = [...session.messages, { ...reply, id: turn.id }].map(toChatMessage)
    const history = modelHistory({ accountId: this.accountId, messages }, turn, media)
    if (start.continued) history.push({ role: 'user', content: 'continue' })
    const tell = (event: TurnEventFields) => {
      if (event.type === 'done' || event.type === 'error') this.end(turn, phoneId, event)
      else {
        turn.write(event)
        this.keepSoon()
        turn.pass(event)
      }
    }
    await runAgent({
      model,
      messages: [{ role: 'system', content: SYSTEM_PROMPT }, ...history],
      tools: hostTools(this.core),
      context: { host: this.host, turn, tell, signal },
      ids: { ...ids, initialToolExecutions: reply.toolExecutions },
      reasoningEffort: start.reasoningEffort,
    })
    this.answerNext(session, phoneId)
  }

  private keepSoon(): void {
    const keep = () => {
      this.keeping = undefined
      this.host.save()
    }
    this.keeping ??= setTimeout(keep, KEEP_REPLY_MS).unref()
  }

  /** All is stored before the phones hear of the end: they read the whole session then. */
  private end(
    turn: HostTurn,
    phoneId: string,
    event: Extract<TurnEventFields, { type: 'done' | 'error' }>,
  ): void {
    const { session, reply, signal } = turn
    const question = session.messages.findLast(({ role }) => role === 'user')?.content ?? ''
    turn.write(event)
    Object.assign(reply, {
      modelId: session.modelId,
      consumedCredits: creditsFor(question, reply.content),
      ...(signal.aborted && { turnOutcome: 'stopped' }),
    })
    this.running.delete(session.id)
    this.host.changed(session, phoneId)
    this.core.state.flush()
    if (event.type === 'error') turn.tell({ type: 'error', error: event.error })
    else turn.tell({ type: 'done', turnOutcome: reply.turnOutcome })
    this.host.sendView(session)
  }

  private answerNext(session: HostSession, phoneId: string): void {
    if (session.unanswered.length === 0 || this.of(session)) return
    // One reply to all that was written meanwhile.
    session.unanswered = []
    this.start(session, phoneId, {})
    this.host.sendView(session)
  }
}

const toChatMessage = ({ images, ...message }: HarnessMessage): ChatMessage => ({
  ...message,
  images: images?.map((image) => ({ ...image, base64: '' })),
})
