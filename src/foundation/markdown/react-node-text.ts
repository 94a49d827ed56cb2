import { isValidElement, type ReactNode } from 'react'

/** The plain text of what a component was given to show. */
export function reactNodeText(node: ReactNode): string {
  if (typeof node === 'string' || typeof node === 'number') return String(node)
  if (Array.isArray(node)) return node.map(reactNodeText).join('')
  return isValidElement<{ children?: ReactNode }>(node) ? reactNodeText(node.props.children) : ''
}
