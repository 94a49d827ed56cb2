import type { TreeElement } from '@/foundation/markdown/tree'
import { isDeliveryHref } from '@/vault/workspace/delivery-links'

type TreeNode = TreeElement['children'][number]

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
  return function group(parent: { children: TreeNode[] }): void {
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
