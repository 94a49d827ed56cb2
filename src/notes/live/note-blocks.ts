import {
  type ChangeSet,
  type Line,
  type Range,
  RangeSet,
  RangeValue,
  StateField,
  type Text,
} from '@codemirror/state'
import { type CalloutHeader, parseCalloutLine } from '@/vault/text/callouts'

/** What takes several lines of a note and is drawn as one. */
type BlockContent =
  { kind: 'code' } | { kind: 'formula'; tex: string } | { kind: 'callout'; header: CalloutHeader }

export type NoteBlock = BlockContent & { from: number; to: number }

class BlockValue extends RangeValue {
  constructor(readonly content: BlockContent) {
    super()
  }
}

type NoteBlocks = RangeSet<BlockValue>

export const noteBlocksField = StateField.define<NoteBlocks>({
  create: ({ doc }) => findNoteBlocks(doc),
  update: (blocks, { changes, docChanged, startState, newDoc }) => {
    if (!docChanged) return blocks
    return canChangeBlocks(changes, startState.doc, newDoc, blocks)
      ? findNoteBlocks(newDoc)
      : blocks.map(changes)
  },
})

/** In a long note most keys change none, and looking at all lines would cost more than the key. */
function canChangeBlocks(changes: ChangeSet, before: Text, now: Text, blocks: NoteBlocks): boolean {
  let canChange = false
  changes.iterChangedRanges((from, to, newFrom, newTo) => {
    const [first, last] = [before.lineAt(from), before.lineAt(to)]
    blocks.between(first.from, last.to, () => {
      canChange = true
    })
    canChange ||=
      hasMark(before, first, last) || hasMark(now, now.lineAt(newFrom), now.lineAt(newTo))
  })
  return canChange
}

function hasMark(doc: Text, first: Line, last: Line): boolean {
  for (const line of doc.iterLines(first.number, last.number + 1)) {
    if (isFence(line) || isFormulaMark(line) || line.startsWith('>')) return true
  }
  return false
}

function findNoteBlocks(doc: Text): NoteBlocks {
  const lines = [...doc.iterLines()]
  const blocks: Range<BlockValue>[] = []
  let first = 0
  let from = 0
  while (first < lines.length) {
    const block = blockAt(lines, first)
    const last = block?.last ?? first
    let to = from - 1
    for (; first <= last; first++) to += 1 + (lines[first]?.length ?? 0)
    if (block) blocks.push(new BlockValue(block.content).range(from, to))
    from = to + 1
  }
  return RangeSet.of(blocks)
}

function blockAt(
  lines: readonly string[],
  first: number,
): { last: number; content: BlockContent } | null {
  const line = lines[first] ?? ''
  if (isFence(line)) {
    const closing = nextLine(lines, first, isFence)
    return { last: closing < 0 ? lines.length - 1 : closing, content: { kind: 'code' } }
  }
  if (line.startsWith('>')) {
    const header = parseCalloutLine(line)
    if (!header) return null
    let last = first
    while (lines[last + 1]?.startsWith('>')) last++
    return { last, content: { kind: 'callout', header } }
  }
  if (!isFormulaMark(line)) return null
  const closing = nextLine(lines, first, isFormulaMark)
  if (closing < 0) return null
  const tex = lines
    .slice(first + 1, closing)
    .join('\n')
    .trim()
  return { last: closing, content: { kind: 'formula', tex } }
}

/** -1 when there is none. Looks no further back, or a note full of blocks would cost a second. */
function nextLine(
  lines: readonly string[],
  after: number,
  isWanted: (line: string) => boolean,
): number {
  for (let index = after + 1; index < lines.length; index++) {
    if (isWanted(lines[index] ?? '')) return index
  }
  return -1
}

const isFence = (line: string) => line.startsWith('```')

const isFormulaMark = (line: string) => line.includes('$$') && line.trim() === '$$'

/** The blocks that reach into the range. */
export function* blocksWithin(blocks: NoteBlocks, from: number, to: number): Generator<NoteBlock> {
  for (const cursor = blocks.iter(from); cursor.value && cursor.from <= to; cursor.next()) {
    yield { ...cursor.value.content, from: cursor.from, to: cursor.to }
  }
}
