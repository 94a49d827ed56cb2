import type { ExtraProps } from 'react-markdown'
import { UNSEEN_MARK } from './chinese-text'

export type TreeElement = NonNullable<ExtraProps['node']>
type TreeNode = TreeElement['children'][number]
/** HTML as it was written, which the renderer drops or shows as text. */
type WrittenNode = TreeNode | { type: 'raw'; value: string }

const LINE_BREAK_TAG = /^<\/?br\s*\/?>$/i

/** Keeps the one HTML tag that a text may use: the line break, which table cells have no other way to say. */
export function rehypeRawBreaks() {
  return function convert(parent: { children: WrittenNode[] }): void {
    parent.children = parent.children.map((child) => {
      if (child.type === 'element') convert(child)
      if (child.type !== 'raw') return child
      // Even where HTML is shown as it was written, this was not written by anybody.
      if (child.value === UNSEEN_MARK) return { type: 'text', value: '' }
      return LINE_BREAK_TAG.test(child.value.trim())
        ? { type: 'element', tagName: 'br', properties: {}, children: [] }
        : child
    })
  }
}

/** For a text that begins amid a list. */
export function startListAt(start: number) {
  return function begin({ children }: Pick<TreeElement, 'children'>): void {
    const list = children.find((child) => child.type === 'element')
    if (list?.type === 'element' && list.tagName === 'ol') list.properties.start = start
  }
}

interface SourceNode {
  type: string
  value?: string
  children?: SourceNode[]
}

/** Lines end where the writer ended them, as in the text field where they were written. */
export function lineEndsToBreaks() {
  return function convert(parent: SourceNode): void {
    if (!parent.children) return
    parent.children = parent.children.flatMap((child) => {
      convert(child)
      if (child.type !== 'text' || !child.value?.includes('\n')) return child
      return child.value.split(/[ \t]*\n[ \t]*/).flatMap((value, index): SourceNode[] => {
        const line = value ? [{ type: 'text', value }] : []
        return index > 0 ? [{ type: 'break' }, ...line] : line
      })
    })
  }
}
