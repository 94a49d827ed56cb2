import {
  canBeginThinking,
  closeThinkingIfOpen,
  isThinkingBlockOpen,
  THINKING_CLOSE,
  THINKING_OPEN,
} from '../reply/thinking-text'

/**
 * The text of a reply while it is written. What a model says in a round counts only once the round
 * is settled. Each method that adds text returns the piece to show.
 */
export class ReplyDraft {
  /** The text of the settled rounds. */
  committed: string
  /** The text of the current round. */
  scratch = ''
  /** Everything that came from the model, as it came. */
  raw: string
  private isReasoning = false

  constructor(committed = '', raw = '') {
    this.committed = committed
    this.raw = raw
  }

  /** The whole text so far, fit to be kept. */
  get content(): string {
    return closeThinkingIfOpen(this.committed + this.scratch)
  }

  reason(delta: string): string {
    if (!delta) return ''
    this.raw += delta
    const isOpen = this.isReasoning || isThinkingBlockOpen(this.scratch)
    if (!isOpen && !canBeginThinking(this.committed + this.scratch)) return ''
    this.isReasoning = true
    return this.add(isOpen ? delta : THINKING_OPEN + delta)
  }

  write(text: string): string {
    this.raw += text
    return this.add(this.endReasoning() + text)
  }

  /** Text of the engine's own. */
  notice(text: string): string {
    return this.add(text)
  }

  /** So that the next round's text does not count as reasoning. */
  endRound(): string {
    return this.add(this.endReasoning())
  }

  commit(): void {
    this.committed += this.scratch
    this.scratch = ''
  }

  discard(): void {
    this.scratch = ''
  }

  private add(piece: string): string {
    this.scratch += piece
    return piece
  }

  private endReasoning(): string {
    const wasReasoning = this.isReasoning
    this.isReasoning = false
    return wasReasoning && isThinkingBlockOpen(this.scratch) ? THINKING_CLOSE : ''
  }
}
