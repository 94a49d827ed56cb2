import 'katex/dist/katex.min.css'
import type { Options } from 'react-markdown'
import rehypeKatex from 'rehype-katex'
import remarkMath from 'remark-math'

type Steps = NonNullable<Options['remarkPlugins']>

/** A formula with a mistake is shown in place, in this colour. */
const ERROR_COLOR = 'var(--m-text-danger)'

export const MATH_SYNTAX: Steps = [remarkMath]
export const MATH_TYPESETTING: Steps = [[rehypeKatex, { strict: false, errorColor: ERROR_COLOR }]]
