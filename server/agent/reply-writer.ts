import {
  applyReasoningToContent,
  closeThinkingIfOpen,
  stripThinking,
} from '@/engine/reply/thinking-text'
import type { ToolExecution, TurnArtifact, TurnOutcome } from '@/foundation/records/chat-records'
import type { ChatStore } from '../chats/chat-store'
import type { AgentVoice } from './agent-voice'
import type { Turn } from './turn'

/** What the policy `discard-short` takes for short. */
const SHORT_NARRATION = 120

/** How much more input of a tool is worth an event. */
const INPUT_STEP = 400

/**
 * Writes a reply. What the stored message holds and what the turn's events say always agree, so
 * that a device may begin with either.
 */
export class ReplyWriter implements AgentVoice {
  /** The text before the present round of the model. */
  private settled = ''
  private chunkIndex = 0
  /** A model may also write its thoughts into its text, and closes them itself then. */
  private isThinking = false
  private readonly inputSteps = new Map<string, number>()

  constructor(
    private readonly turn: Turn,
    private readonly chats: ChatStore,
  ) {}

  beginRound(): void {
    this.settled = this.turn.reply.content
    this.turn.emit({ type: 'response-started' })
  }

  think(text: string): void {
    const { content } = this.turn.reply
    this.isThinking = true
    this.append(applyReasoningToContent(content, text).slice(content.length))
  }

  say(text: string): void {
    const { content } = this.turn.reply
    const before = this.isThinking ? closeThinkingIfOpen(content) : content
    this.isThinking = false
    this.append(before.slice(content.length) + text)
  }

  settleNarration(): void {
    const { chat, reply } = this.turn
    const narration = stripThinking(reply.content.slice(this.settled.length))
    if (chat.responseMode === 'high-responsiveness') {
      if (narration) this.openChunk()
      return
    }
    const policy = chat.narrationPolicy ?? 'accumulate'
    const isKept =
      policy === 'accumulate' || (policy === 'discard-short' && narration.length >= SHORT_NARRATION)
    if (isKept) {
      if (narration) this.say('\n\n')
    } else if (reply.content !== this.settled) {
      reply.content = this.settled
      this.save()
      this.turn.emit({ type: 'content-snapshot', content: this.settled })
    }
  }

  prepareTool({ arguments: input = '', ...tool }: ToolExecution): void {
    const inputChars = input.length
    const step = Math.floor(inputChars / INPUT_STEP)
    if (step === this.inputSteps.get(tool.id)) return
    this.inputSteps.set(tool.id, step)
    this.turn.emit({ type: 'tool-input', tool: { ...tool, preparing: true }, inputChars })
  }

  startTool(tool: ToolExecution): void {
    this.putTool(tool)
    this.turn.emit({ type: 'tool-start', tool })
  }

  endTool(tool: ToolExecution): void {
    this.putTool(tool)
    this.turn.emit({ type: 'tool-complete', tool })
  }

  deliver(artifact: TurnArtifact): void {
    this.turn.emit({ type: 'artifact-upsert', artifact })
  }

  retract(artifact: TurnArtifact): void {
    this.turn.emit({ type: 'artifact-delete', artifact })
  }

  finish(turnOutcome: TurnOutcome, modelId: string, consumedCredits: number): void {
    const { reply } = this.turn
    const finishTime = new Date().toISOString()
    const content = closeThinkingIfOpen(reply.content)
    Object.assign(reply, { content, turnOutcome, finishTime, modelId, consumedCredits })
    this.save()
    this.turn.emit({ type: 'done', turnOutcome, content, finishTime, modelId, consumedCredits })
  }

  fail(error: string, code?: string): void {
    const { reply } = this.turn
    const content = closeThinkingIfOpen(reply.content)
    Object.assign(reply, { content, turnOutcome: 'error', finishTime: new Date().toISOString() })
    this.save()
    this.turn.emit({ type: 'error', error, code, turnOutcome: 'error', content })
  }

  /** Ends the message and goes on in a new one, as people do when they chat. */
  private openChunk(): void {
    const { chat, reply: sealed } = this.turn
    const logicalTurnId = sealed.logicalTurnId ?? this.turn.streamId
    Object.assign(sealed, {
      content: closeThinkingIfOpen(sealed.content).trim(),
      turnOutcome: 'complete',
      finishTime: new Date().toISOString(),
      logicalTurnId,
      chunkIndex: this.chunkIndex++,
    })
    this.save()
    const next = {
      role: 'assistant' as const,
      content: '',
      logicalTurnId,
      chunkIndex: this.chunkIndex,
      replyToMessageIds: sealed.replyToMessageIds,
    }
    this.turn.reply = this.chats.add(chat, next)
    this.settled = ''
    this.turn.emit({
      type: 'assistant-chunk',
      previousMessageId: sealed.id,
      chunkIndex: this.chunkIndex,
      sealedContent: sealed.content,
    })
  }

  private append(delta: string): void {
    this.turn.reply.content += delta
    this.save()
    this.turn.emit({ type: 'delta', delta })
  }

  private putTool(tool: ToolExecution): void {
    const { reply } = this.turn
    const others = (reply.toolExecutions ?? []).filter(({ id }) => id !== tool.id)
    reply.toolExecutions = [...others, tool]
    this.save()
  }

  private save(): void {
    this.chats.changed(this.turn.chat, this.turn.reply)
  }
}
