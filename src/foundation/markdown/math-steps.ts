import 'katex/dist/katex.min.css'
import type { Options } from 'react-markdown'
import rehypeKatex from 'rehype-katex'
import remarkMath from 'remark-math'
import type { TreeElement } from './markdown-tree'

type Steps = NonNullable<Options['remarkPlugins']>

/** A formula with a mistake is shown in place, in this colour. */
const ERROR_COLOR = 'var(--m-text-danger)'

export const MATH_SYNTAX: Steps = [remarkMath]
export const MATH_TYPESETTING: Steps = [
  [rehypeKatex, { strict: false, errorColor: ERROR_COLOR }],
  keepMarksBehindFormulas,
]

/**
 * A line may end behind every part of a formula, and so before a full stop. Where the last part
 * stands in text that doesn't wrap, the browser looks at what follows.
 */
function keepMarksBehindFormulas() {
  return function keep({ children }: Pick<TreeElement, 'children'>): void {
    for (const child of children) {
      if (child.type !== 'element' || hasClass(child, 'katex-display')) continue
      const last = hasClass(child, 'katex-html') && child.children.pop()
      if (!last) keep(child)
      else {
        const properties = { className: ['m-formula-end'] }
        child.children.push({ type: 'element', tagName: 'span', properties, children: [last] })
      }
    }
  }
}

const hasClass = ({ properties: { className } }: TreeElement, name: string) =>
  Array.isArray(className) && className.includes(name)
