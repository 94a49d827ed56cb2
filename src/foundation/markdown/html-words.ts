interface WrittenNode {
  type: string
  tagName?: string
  value?: string
  properties?: object
  children?: WrittenNode[]
}

/** They say how words look, and are no loss. */
const LOOKS = 'b|i|u|s|em|strong|sub|sup|mark|small|span|font'
const TAG = new RegExp(String.raw`^<(/?)(${LOOKS})(?=[\s>])[^<>]*>$`, 'i')
const PAIR = new RegExp(String.raw`<(${LOOKS})(?=[\s>])[^<>]*>([^<>]*)</\1>`, 'gi')

/**
 * HTML isn't drawn, but what was written is there: "How do I centre a <div>?" asks for nothing without
 * its tag. Only pairs of tags that say how words look vanish.
 */
export function keepHtmlWords() {
  return function convert(parent: WrittenNode): void {
    const siblings = parent.children
    if (!siblings) return
    const paired = pairsOfTags(siblings)
    parent.children = siblings.flatMap((child) => {
      convert(child)
      if (child.type !== 'raw' || child.value === undefined) return child
      if (paired.has(child)) return []
      const words = linesOf(withoutPairs(child.value))
      // Between blocks there is nothing yet that text could stand in.
      return parent.type === 'root'
        ? { type: 'element', tagName: 'p', properties: {}, children: words }
        : words
    })
  }
}

function pairsOfTags(siblings: readonly WrittenNode[]): Set<WrittenNode> {
  const paired = new Set<WrittenNode>()
  const open: { node: WrittenNode; name: string }[] = []
  for (const node of siblings) {
    const [, slash, tag] = (node.type === 'raw' && TAG.exec(node.value ?? '')) || []
    if (!tag) continue
    const name = tag.toLowerCase()
    const index = slash ? open.findLastIndex((opening) => opening.name === name) : -1
    const opening = open[index]
    if (!slash) open.push({ node, name })
    else if (opening) {
      paired.add(opening.node).add(node)
      open.length = index
    }
  }
  return paired
}

/** As deep as anybody nests them. */
const MOST_PAIRS_DEEP = 8

function withoutPairs(html: string): string {
  let text = html
  for (let depth = 0; depth < MOST_PAIRS_DEEP; depth++) {
    const inner = text.replace(PAIR, '$2')
    if (inner === text) break
    text = inner
  }
  return text
}

const linesOf = (text: string): WrittenNode[] =>
  text
    .trim()
    .split('\n')
    .flatMap((value, index) => {
      const line = { type: 'text', value }
      const lineBreak = { type: 'element', tagName: 'br', properties: {}, children: [] }
      return index > 0 ? [lineBreak, line] : [line]
    })
