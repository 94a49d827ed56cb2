import { isValidElement, type ReactNode } from 'react'

interface DrawnProps {
  children?: ReactNode
  'aria-hidden'?: unknown
}

/** The plain text of what a component was given to show. */
export function reactNodeText(node: ReactNode): string {
  if (typeof node === 'string' || typeof node === 'number') return String(node)
  if (Array.isArray(node)) return node.map(reactNodeText).join('')
  if (!isValidElement<DrawnProps>(node) || node.props['aria-hidden']) return ''
  const { children } = node.props
  // Below a formula that is drawn and read aloud stands how it was written.
  const isFormula = node.type === 'semantics' && Array.isArray(children)
  return reactNodeText(isFormula ? children.at(-1) : children)
}
