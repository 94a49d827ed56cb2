import 'katex/dist/katex.min.css'
import type { Options } from 'react-markdown'
import rehypeKatex from 'rehype-katex'
import remarkMath from 'remark-math'
import type { TreeElement } from '../tree'
import { isEndlessFormula } from './length'

type Steps = NonNullable<Options['remarkPlugins']>

/** A formula with a mistake is shown in place, in this colour. */
const ERROR_COLOR = 'var(--m-text-danger)'

export const MATH_SYNTAX: Steps = [remarkMath]
/** A formula that asks for more would cover the screen. */
const MAX_SIZE_EM = 30

export const MATH_TYPESETTING: Steps = [
  leaveEndlessFormulas,
  [rehypeKatex, { strict: false, errorColor: ERROR_COLOR, maxSize: MAX_SIZE_EM }],
  keepMarksBehindFormulas,
]

/** They are shown as they were written: typesetting one would hold up the app for minutes. */
function leaveEndlessFormulas() {
  return function leave({ children }: Pick<TreeElement, 'children'>): void {
    for (const child of children) {
      if (child.type !== 'element') continue
      const [text] = child.children
      if (!hasClass(child, 'language-math')) leave(child)
      else if (text?.type === 'text' && isEndlessFormula(text.value)) child.properties = {}
    }
  }
}

/**
 * A line may end behind every part of a formula, and so before a full stop. Where the last part
 * stands in text that doesn't wrap, the browser looks at what follows.
 */
function keepMarksBehindFormulas() {
  return function keep({ children }: Pick<TreeElement, 'children'>): void {
    for (const child of children) {
      if (child.type !== 'element' || hasClass(child, 'katex-display')) continue
      if (child.tagName === 'p' && child.children.some(isFormula)) {
        child.properties.className = ['has-formula']
      }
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

const isFormula = (node: TreeElement['children'][number]) =>
  node.type === 'element' && hasClass(node, 'katex')
