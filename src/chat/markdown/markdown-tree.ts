import type { ExtraProps } from 'react-markdown'
import { isDeliveryHref } from '@/vault/workspace/delivery-links'

export type TreeElement = NonNullable<ExtraProps['node']>
type TreeNode = TreeElement['children'][number]
/** HTML as it was written, which the renderer drops or shows as text. */
type WrittenNode = TreeNode | { type: 'raw'; value: string }

const LINE_BREAK_TAG = /^<\/?br\s*\/?>$/i

/** Keeps the one HTML tag that a text may use: the line break, which table cells have no other way to say. */
export function rawBreaksToElements() {
  return function convert(parent: { children: WrittenNode[] }): void {
    parent.children = parent.children.map((child) => {
      if (child.type === 'element') convert(child)
      return child.type === 'raw' && LINE_BREAK_TAG.test(child.value.trim())
        ? { type: 'element', tagName: 'br', properties: {}, children: [] }
        : child
    })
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

const isDelivery = (element: TreeElement, tag: 'a' | 'img') =>
  element.tagName === tag &&
  isDeliveryHref(String(element.properties[tag === 'a' ? 'href' : 'src'] ?? ''))

const isGap = (node: TreeNode) =>
  node.type === 'element' ? node.tagName === 'br' : node.type === 'text' && !node.value.trim()

const becomeBlock = (paragraph: TreeElement, className: string, children: TreeElement[]) => {
  Object.assign(paragraph, { tagName: 'div', properties: { className: [className] }, children })
}

/** Paragraphs that hold nothing but delivered files become lists of cards or rows of pictures. */
export function groupDeliveryParagraph() {
  return function group(parent: { children: WrittenNode[] }): void {
    for (const child of parent.children) {
      if (child.type !== 'element') continue
      if (child.tagName === 'p') groupParagraph(child)
      else group(child)
    }
  }
}

function groupParagraph(paragraph: TreeElement): void {
  const content = paragraph.children.filter((child) => !isGap(child))
  const elements = content.filter((child) => child.type === 'element')
  const areAll = (tag: 'a' | 'img') =>
    content.length > 0 &&
    elements.length === content.length &&
    elements.every((element) => isDelivery(element, tag))

  if (areAll('a')) {
    for (const { properties } of elements) properties.dataDeliveryCard = true
    becomeBlock(paragraph, 'delivery-file-cards', elements)
  } else if (areAll('img')) {
    becomeBlock(paragraph, 'delivery-images', elements)
  } else if (hasDelivery(paragraph)) {
    // A folder opens its list of files within the text, where a paragraph may not hold one.
    Object.assign(paragraph, { tagName: 'div' })
  }
}

const hasDelivery = (element: TreeElement): boolean =>
  element.children.some(
    (child) =>
      child.type === 'element' &&
      (isDelivery(child, 'a') || isDelivery(child, 'img') || hasDelivery(child)),
  )
