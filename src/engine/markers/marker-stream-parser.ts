import { asPlainObject, asText, type JsonObject, parseJson } from '@/foundation/values/json-values'
import { CodeTrail } from '../reply/code-places'
import {
  isThinkingBlockOpen,
  partialTagSuffixLength,
  stripThinking,
  THINKING_CLOSE,
  THINKING_OPEN,
} from '../reply/thinking-text'
import { parseToolMarker } from './tool-markers'

export type MarkerStreamEvent =
  | { type: 'canonical-text'; delta: string }
  | { type: 'orbel-tool-marker'; marker: string; name: string; arguments: JsonObject }
  | { type: 'artifact-marker'; marker: string; artifactId?: string }
  | { type: 'referenced-result-id'; id: string }

type BlockKind = 'artifact' | 'tool' | 'foreign' | 'result'

interface Block {
  kind: BlockKind
  open: string
  close: string
}

/** A block whose end has not come yet, perhaps a long file. Only its tail is searched again. */
interface UnfinishedBlock extends Block {
  text: string
  tail: string
}

/** What never reaches the reader of a reply. The opening of a result goes on with attributes. */
const BLOCKS: readonly Block[] = [
  { kind: 'artifact', open: '<orbel-artifact>', close: '</orbel-artifact>' },
  { kind: 'tool', open: '<orbel-tool>', close: '</orbel-tool>' },
  { kind: 'foreign', open: '<tool_call>', close: '</tool_call>' },
  { kind: 'foreign', open: '<function_calls>', close: '</function_calls>' },
  { kind: 'foreign', open: '<|FunctionCallBegin|>', close: '<|FunctionCallEnd|>' },
  { kind: 'result', open: '<orbel-tool-result', close: '</orbel-tool-result>' },
]

/** Less text than this waits, because an opening tag may have begun in it. */
const MARKER_HOLDBACK_CHARS = Math.max(...BLOCKS.map((block) => block.open.length))

const escapePattern = (text: string) => text.replace(/[|]/g, '\\$&')

const OPENING = new RegExp(
  [THINKING_OPEN, ...BLOCKS.map((block) => block.open)].map(escapePattern).join('|'),
)

/** The id in `{"artifactId": "…"}`, which only charts may extend by their type. */
function parseArtifactMarkerBody(body: string): string | undefined {
  const { artifactId, type = 'chart', ...others } = asPlainObject(parseJson(body)) ?? {}
  const isReference = type === 'chart' && Object.keys(others).length === 0
  return isReference ? asText(artifactId) : undefined
}

/**
 * Takes markers out of a model's text while it streams. One parser serves one answer. What the model
 * only thinks of, or writes of as code, is no marker.
 */
export class MarkerStreamParser {
  /** Of the results that the model wrote itself; an empty text for one without an id. */
  readonly referencedResultIds: string[] = []

  private buffer = ''
  private unfinished: UnfinishedBlock | null = null
  private isThinking: boolean
  private readonly trail = new CodeTrail()

  /** `before` is the reply so far, which may stop in the middle of a thought or of code. */
  constructor(before = '') {
    this.isThinking = isThinkingBlockOpen(before)
    this.trail.add(stripThinking(before))
  }

  get isInsideThinking(): boolean {
    return this.isThinking
  }

  /** In the middle of code, the tags of a thought would be part of it. */
  get canBeginThinking(): boolean {
    return !this.trail.with(this.buffer).isInCode
  }

  push(delta: string): MarkerStreamEvent[] {
    const events: MarkerStreamEvent[] = []
    this.buffer = this.unfinished
      ? this.readBlock(this.unfinished, delta, events)
      : this.buffer + delta
    while (this.buffer && this.advance(events)) {}
    return events
  }

  /** Gives what was held back. A block that never ended stays hidden, unless it is shown as code. */
  flush(): MarkerStreamEvent[] {
    const events: MarkerStreamEvent[] = []
    if (this.unfinished && this.trail.isInBlock) {
      this.buffer = this.unfinished.text
      this.unfinished = null
    }
    this.show(this.buffer.length, events)
    return events
  }

  /** Goes on to the next tag; false when that has yet to arrive. */
  private advance(events: MarkerStreamEvent[]): boolean {
    const text = this.buffer
    if (this.isThinking) {
      const end = text.indexOf(THINKING_CLOSE)
      this.isThinking = end < 0
      const length = text.length - partialTagSuffixLength(text, THINKING_CLOSE)
      this.show(end < 0 ? length : end + THINKING_CLOSE.length, events, false)
      return end >= 0
    }
    const found = OPENING.exec(text)
    if (!found) {
      this.show(Math.max(0, text.length - MARKER_HOLDBACK_CHARS + 1), events)
      return false
    }
    const [open] = found
    this.show(found.index, events)
    const block = BLOCKS.find((known) => known.open === open)
    // Programs and examples hold the tags of other makers, which call nothing here.
    const isTextInBlock = !block || block.kind === 'foreign'
    if (this.trail.isInSpan || (isTextInBlock && this.trail.isInBlock)) {
      this.show(open.length, events)
    } else if (block) {
      this.buffer = this.readBlock({ ...block, text: '', tail: '' }, this.buffer, events)
    } else {
      this.isThinking = true
      this.show(open.length, events, false)
    }
    return true
  }

  private show(length: number, events: MarkerStreamEvent[], isAnswer = true): void {
    if (length === 0) return
    const delta = this.buffer.slice(0, length)
    this.buffer = this.buffer.slice(length)
    if (isAnswer) this.trail.add(delta)
    const last = events.at(-1)
    if (last?.type === 'canonical-text') last.delta += delta
    else events.push({ type: 'canonical-text', delta })
  }

  /** Adds to the block and returns the text after it: nothing while it goes on. */
  private readBlock(block: UnfinishedBlock, text: string, events: MarkerStreamEvent[]): string {
    const searched = block.tail + text
    const closeAt = searched.indexOf(block.close)
    block.text += text
    if (closeAt < 0) {
      block.tail = searched.slice(1 - block.close.length)
      this.unfinished = block
      return ''
    }
    this.unfinished = null
    const length = block.text.length - searched.length + closeAt + block.close.length
    this.finishBlock(block, block.text.slice(0, length), events)
    return block.text.slice(length)
  }

  private finishBlock(
    { kind, open, close }: Block,
    marker: string,
    events: MarkerStreamEvent[],
  ): void {
    if (kind === 'artifact') {
      const artifactId = parseArtifactMarkerBody(marker.slice(open.length, -close.length))
      events.push({ type: 'artifact-marker', marker, artifactId })
    } else if (kind === 'tool') {
      const parsed = parseToolMarker(marker)
      if (parsed.kind === 'call') events.push({ type: 'orbel-tool-marker', marker, ...parsed.call })
    } else if (kind === 'result') {
      const openingTag = marker.slice(0, marker.indexOf('>'))
      const id = /\sid="([^"]*)"/.exec(openingTag)?.[1] ?? ''
      this.referencedResultIds.push(id)
      events.push({ type: 'referenced-result-id', id })
    }
  }
}
