import {
  memo,
  type ReactNode,
  type TouchEvent,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import Markdown, { type Options } from 'react-markdown'
import remarkGfm from 'remark-gfm'
import './markdown.css'
import { drawBeforeSeen, drawSoon } from './draw-queue'
import { hasFormula } from './formula-text'
import { keepHtmlWords } from './html-words'
import { splitMarkdown } from './markdown-pieces'
import { lineEndsToBreaks, rawBreaksToElements } from './markdown-tree'
import { loadedMath, loadMath } from './math-loading'
import { PlainText } from './PlainText'

/** How one kind of text is drawn. Define it once, outside of components. */
export interface MarkdownRules extends Pick<Options, 'components' | 'urlTransform'> {
  /** Typeset what stands between dollars. */
  math?: boolean
  /** Show HTML as it was written, instead of leaving it out. */
  showHtml?: boolean
  /** Run last, on the tree of elements. */
  lastSteps?: Options['rehypePlugins']
}

interface MarkdownPiecesProps {
  /** As `splitMarkdown` gives them. */
  pieces: readonly string[]
  rules: MarkdownRules
  className: string
  /** The reader has the text before them already, as it was written: no need to hurry. */
  isRead?: boolean
}

interface PiecewiseMarkdownProps extends Omit<MarkdownPiecesProps, 'pieces'> {
  text: string
}

/**
 * Draws markdown in pieces, those in sight at once and the others little by little, so that even a
 * text of many pages never holds up the screen.
 */
export function PiecewiseMarkdown({ text, ...how }: PiecewiseMarkdownProps) {
  const pieces = useMemo(() => splitMarkdown(text), [text])
  return <MarkdownPieces pieces={pieces} {...how} />
}

/** For texts so long that even their pieces come little by little. */
export function MarkdownPieces({ pieces, rules, className, isRead = false }: MarkdownPiecesProps) {
  return (
    <div className={`m-markdown ${className}`} onTouchStart={claimSidewaysSwipe}>
      {pieces.map((piece, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a piece is known by its place in the text
        <MarkdownPiece key={index} text={piece} rules={rules} isRead={isRead} />
      ))}
    </div>
  )
}

/** A swipe over a table or formula that scrolls sideways must not leave the screen. */
function claimSidewaysSwipe({ target, currentTarget }: TouchEvent<HTMLElement>): void {
  let element = target instanceof Element ? target : null
  for (; element && element !== currentTarget; element = element.parentElement) {
    const scrolls = element.scrollWidth > element.clientWidth && element.clientWidth > 0
    if (scrolls && getComputedStyle(element).overflowX === 'auto') {
      element.setAttribute('data-swipe-owner', 'scroll')
      return
    }
  }
}

/** A phone has some 45 letters in a line, and a line is 1.65 letters high. */
const CHARS_PER_EM = 27

const MarkdownPiece = memo(function MarkdownPiece({
  text,
  rules,
  isRead,
}: Omit<PiecewiseMarkdownProps, 'className'>) {
  const piece = useRef<HTMLDivElement>(null)
  const [drawn, setDrawn] = useState<ReactNode>(null)

  useLayoutEffect(() => {
    const element = piece.current
    if (!element) return
    const owner = new AbortController()
    const waitForTurn = () => {
      if (owner.signal.aborted) return
      const draw = () => setDrawn(drawMarkdown(text, rules))
      const callOff = isRead ? drawSoon(element, draw) : drawBeforeSeen(element, draw)
      owner.signal.addEventListener('abort', callOff)
    }
    waitForTurn()
    // Until the typesetter is there, formulas are shown as written.
    if (rules.math && !loadedMath() && hasFormula(text)) void loadMath().then(waitForTurn)
    return () => owner.abort()
  }, [text, rules, isRead])

  return (
    <div
      ref={piece}
      className={`m-markdown-piece${drawn ? '' : ' is-waiting'}`}
      style={drawn ? undefined : { containIntrinsicBlockSize: `${text.length / CHARS_PER_EM}em` }}
    >
      {drawn ?? <PlainText text={text.trimEnd()} />}
    </div>
  )
})

function drawMarkdown(text: string, rules: MarkdownRules): ReactNode {
  const math = rules.math && hasFormula(text) ? loadedMath() : null
  try {
    return Markdown({
      children: text,
      components: rules.components,
      urlTransform: rules.urlTransform,
      skipHtml: !rules.showHtml,
      // A single "~" is a range in Chinese: "3~5天".
      remarkPlugins: [
        [remarkGfm, { singleTilde: false }],
        ...(math?.MATH_SYNTAX ?? []),
        lineEndsToBreaks,
      ],
      rehypePlugins: [
        rawBreaksToElements,
        ...(rules.showHtml ? [] : [keepHtmlWords]),
        ...(math?.MATH_TYPESETTING ?? []),
        ...(rules.lastSteps ?? []),
      ],
    })
  } catch (error) {
    console.warn('[Chat] a text cannot be drawn as markdown:', error)
    return text
  }
}
