import Markdown from 'react-markdown'
import remarkMath from 'remark-math'
import { commonSyntax } from './common-syntax'

interface WrittenPicture {
  address: string
  /** The text right before it. */
  before: string
}

interface SourceNode {
  type: string
  value?: string
  url?: string
  identifier?: string
  children?: SourceNode[]
}

/**
 * The pictures of a text, found by the reader that draws it. Formulas are text until their typesetter
 * has been loaded, so both ways of reading count.
 */
export function picturesIn(markdown: string): WrittenPicture[] {
  const found: WrittenPicture[] = []
  const collect = () => (tree: SourceNode) => {
    const nodes = [...within(tree)]
    for (const { node, before } of nodes) {
      const { identifier } = node
      const source =
        node.type === 'imageReference'
          ? nodes.find(
              (other) => other.node.type === 'definition' && other.node.identifier === identifier,
            )?.node
          : node.type === 'image' && node
      if (source) found.push({ address: source.url ?? '', before })
    }
    // Nothing is to be drawn.
    tree.children = []
  }
  for (const formulas of markdown.includes('$') ? [[], [remarkMath]] : [[]]) {
    Markdown({
      children: markdown,
      remarkPlugins: [[commonSyntax, markdown], ...formulas, collect],
    })
  }
  return found
}

function* within({ children = [] }: SourceNode): Generator<{ node: SourceNode; before: string }> {
  for (const [index, node] of children.entries()) {
    yield { node, before: children[index - 1]?.value ?? '' }
    yield* within(node)
  }
}
