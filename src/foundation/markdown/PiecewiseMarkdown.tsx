import { memo, type ReactNode, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { ErrorBoundary } from 'react-error-boundary'
import Markdown, { type Options } from 'react-markdown'
import './markdown.css'
import { letKeysScroll } from '../layout/keys-scroll'
import { claimSidewaysSwipe } from '../layout/sideways-swipe'
import { commonSyntax } from './common-syntax'
import { cutLists } from './cut-lists'
import { drawBeforeSeen, drawSoon } from './draw-queue'
import { loadedMath, loadMath } from './formulas/loading'
import { hasFormula } from './formulas/text'
import { keepHtmlWords } from './html-words'
import { PlainText } from './PlainText'
import { splitMarkdown } from './pieces'
import { lineEndsToBreaks, rehypeRawBreaks, startListAt } from './tree'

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

/** Of a longer text, the browser lays out only what is near the window. */
const LONG_TEXT_PIECES = 6
/** Their numbers are counted by the style sheet, which can't look into what is not laid out. */
const hasNumberedFormula = (text: string) => /\\begin\{(equation|align|gather|alignat)\}/.test(text)

/** For texts so long that even their pieces come little by little. */
export function MarkdownPieces({ pieces, rules, className, isRead = false }: MarkdownPiecesProps) {
  const listStarts = useMemo(() => cutLists(pieces), [pieces])
  const isLong = pieces.length >= LONG_TEXT_PIECES && !pieces.some(hasNumberedFormula)
  return (
    <div
      className={`m-markdown ${className}${isLong ? ' is-long' : ''}`}
      onTouchStart={claimSidewaysSwipe}
    >
      {pieces.map((piece, index) => (
        <MarkdownPiece
          // biome-ignore lint/suspicious/noArrayIndexKey: a piece is known by its place in the text
          key={index}
          text={piece}
          rules={rules}
          isRead={isRead}
          isWhole={pieces.length === 1}
          listStart={listStarts[index]}
          isListCut={listStarts[index + 1] !== undefined}
        />
      ))}
    </div>
  )
}

/** A phone has some 45 letters in a line, and a line is 1.65 letters high. */
const CHARS_PER_EM = 27

interface MarkdownPieceProps {
  text: string
  rules: MarkdownRules
  isRead: boolean
  /** It is all of a short text, which is drawn quicker than it is shown as written first. */
  isWhole: boolean
  /** The number with which a list goes on that the piece before began. */
  listStart: number | undefined
  /** The next piece goes on with the list at the end of this one. */
  isListCut: boolean
}

const MarkdownPiece = memo(function MarkdownPiece({
  text,
  rules,
  isRead,
  isWhole,
  listStart,
  isListCut,
}: MarkdownPieceProps) {
  const piece = useRef<HTMLDivElement>(null)
  const [drawn, setDrawn] = useState<ReactNode>(() => {
    const waits = isRead || !isWhole || (rules.math && !loadedMath() && hasFormula(text))
    return waits ? null : drawMarkdown(text, rules, listStart)
  })
  const isFirst = useRef(drawn !== null)

  useLayoutEffect(() => {
    const element = piece.current
    if (!element) return
    if (isFirst.current) {
      isFirst.current = false
      return
    }
    let isGone = false
    let callOff = () => {}
    const waitForTurn = () => {
      if (isGone) return
      callOff()
      const draw = () => setDrawn(drawMarkdown(text, rules, listStart))
      callOff = isRead ? drawSoon(element, draw) : drawBeforeSeen(element, draw)
    }
    waitForTurn()
    // Until the typesetter is there, formulas are shown as written.
    if (rules.math && !loadedMath() && hasFormula(text)) void loadMath().then(waitForTurn)
    return () => {
      isGone = true
      callOff()
    }
  }, [text, rules, isRead, listStart])

  // biome-ignore lint/correctness/useExhaustiveDependencies: each drawing may have other boxes
  useEffect(() => {
    const boxes = piece.current?.querySelectorAll(SCROLLING_BOXES) ?? []
    if (boxes.length > 0) return letKeysScroll(boxes)
  }, [drawn])

  const states = [!drawn && 'is-waiting', isListCut && 'is-list-cut']
  return (
    <div
      ref={piece}
      className={['m-markdown-piece', ...states].filter(Boolean).join(' ')}
      style={{ containIntrinsicBlockSize: `auto ${text.length / CHARS_PER_EM}em` }}
    >
      {drawn ?? <PlainText text={text.trimEnd()} />}
    </div>
  )
})

const SCROLLING_BOXES =
  '.m-code-block, .m-markdown-table:not(.is-narrow), .katex-display, .has-formula'

/** Nothing in it means anything but itself. Short messages are mostly such, and a chat has thousands. */
const ONE_PLAIN_SENTENCE = /^\p{L}[\p{L}\p{M}\p{N} ,?!'’，？！、]*[.。…]?$/u

/** Quotes within quotes, or lists within lists, as a model writes them that is stuck: React can't remove thousands. */
const NESTED_WITHOUT_END = /^(?:[ \t]*(?:>|(?:[-+*]|\d+[.)])[ \t])){100}/m

function drawMarkdown(text: string, rules: MarkdownRules, listStart?: number): ReactNode {
  if (ONE_PLAIN_SENTENCE.test(text)) return <p>{text}</p>
  const math = rules.math && hasFormula(text) ? loadedMath() : null
  const asWritten = <PlainText text={text} />
  if (NESTED_WITHOUT_END.test(text)) return asWritten
  try {
    const drawn = Markdown({
      children: text,
      components: rules.components,
      urlTransform: rules.urlTransform,
      skipHtml: !rules.showHtml,
      remarkPlugins: [[commonSyntax, text], ...(math?.MATH_SYNTAX ?? []), lineEndsToBreaks],
      rehypePlugins: [
        rehypeRawBreaks,
        ...(rules.showHtml ? [] : [keepHtmlWords]),
        ...(math?.MATH_TYPESETTING ?? []),
        ...(rules.lastSteps ?? []),
        ...(listStart ? [() => startListAt(listStart)] : []),
      ],
    })
    // A picture or a link in it may still fail, when React comes to it.
    return (
      <ErrorBoundary fallback={asWritten} resetKeys={[text]}>
        {drawn}
      </ErrorBoundary>
    )
  } catch (error) {
    console.warn('[Chat] a text cannot be drawn as markdown:', error)
    return asWritten
  }
}
