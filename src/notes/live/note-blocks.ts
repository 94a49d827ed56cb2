import { StateField, type Text } from '@codemirror/state'
import { type CalloutHeader, parseCalloutLine } from '@/vault/text/callouts'

/** What takes several lines of a note and is drawn as one. */
type BlockContent =
  { kind: 'code' } | { kind: 'formula'; tex: string } | { kind: 'callout'; header: CalloutHeader }

export type NoteBlock = BlockContent & { from: number; to: number }

/** All lines are looked at after each change: half a millisecond for a note of a megabyte. */
export const noteBlocksField = StateField.define<readonly NoteBlock[]>({
  create: ({ doc }) => findNoteBlocks(doc),
  update: (blocks, { docChanged, newDoc }) => (docChanged ? findNoteBlocks(newDoc) : blocks),
})

export function findNoteBlocks(doc: Text): NoteBlock[] {
  const lines = [...doc.iterLines()]
  const blocks: NoteBlock[] = []
  let first = 0
  let from = 0
  while (first < lines.length) {
    const block = blockAt(lines, first)
    const last = block?.last ?? first
    let to = from - 1
    for (; first <= last; first++) to += 1 + (lines[first]?.length ?? 0)
    if (block) blocks.push({ ...block.content, from, to })
    from = to + 1
  }
  return blocks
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
export function* blocksWithin(
  blocks: readonly NoteBlock[],
  from: number,
  to: number,
): Generator<NoteBlock> {
  let [low, high] = [0, blocks.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if ((blocks[middle] as NoteBlock).to < from) low = middle + 1
    else high = middle
  }
  for (let index = low; index < blocks.length; index++) {
    const block = blocks[index] as NoteBlock
    if (block.from > to) return
    yield block
  }
}
