import { matchesOutsideCode, replaceOutsideCode } from '../outside-code'

const DISPLAY_FORMULA = String.raw`\$\$((?:(?!\$\$)[\s\S])+)\$\$`

/**
 * Between single dollars: without spaces inside them and no digit behind, for "$5 or $10" are
 * prices, and so are "5$, 10$", though "$/$" is none; with spaces only when something looks like
 * mathematics.
 */
const INLINE_FORMULA = [
  String.raw`\$(?!\s|[,;/，；。、）)](?!\$))(?:\\[\s\S]|[^$\\\s]|(?!\n[ \t]*\n)\s(?!\$)){1,4000}\$(?!\d)`,
  String.raw`\$ (?=[^$\n]*[\\^_=<>+{])[^$\n]* \$(?!\d)`,
].join('|')

const ENVIRONMENTS = 'equation|aligned|align|gather|[bpv]?matrix|cases'

const TEX_FORMULA = new RegExp(
  [
    String.raw`\\\$`,
    DISPLAY_FORMULA,
    INLINE_FORMULA,
    String.raw`(?<![\\[])\\\[(?<display>(?:\\(?![[\]])[\s\S]|[^\\])*)\\\]`,
    String.raw`(?<!\\)\\\((?<inline>(?:\\(?![()])[\s\S]|[^\\])*)\\\)`,
    String.raw`\\begin\{(?<name>${ENVIRONMENTS})\*?\}(?:(?!\\begin\{\k<name>\*?\})[\s\S])*?\\end\{\k<name>\*?\}`,
  ].join('|'),
  'g',
)

/** Rewrites the delimiters of TeX, and environments without any, as dollars. */
export function normalizeLatexDelimiters(text: string): string {
  if (!text.includes('\\')) return text
  return replaceOutsideCode(text, TEX_FORMULA, ({ 0: written, index, input, groups = {} }) => {
    const { display, inline, name } = groups
    if (display !== undefined) return `$$\n${display.trim()}\n$$`
    if (inline !== undefined) return `$${inline.trim()}$`
    const hasDollar = input[index - 1] === '$' || input[index + written.length] === '$'
    return name && !hasDollar ? `$$\n${written}\n$$` : written
  })
}

/** As in "$$-$$$", from one price level to a higher one. */
const PRICE_LEVELS = String.raw`\${1,4} ?[-–—~] ?\${2,5}`
const DOLLARS = new RegExp(
  String.raw`\\[\s\S]|${PRICE_LEVELS}|${DISPLAY_FORMULA}|${INLINE_FORMULA}|\$`,
  'g',
)
const PRICE = new RegExp(String.raw`^(?:\$|${PRICE_LEVELS})$`)
/** A sign of mathematics, a single word, or lines of its own; "$$" also stands for a price level. */
const LOOKS_LIKE_FORMULA = /[\\^_=<>+{]|^\s*\S+\s*$|^[ \t]*\n[\s\S]*\n[ \t]*$/

/**
 * Leaves only dollars that delimit formulas, those of displayed ones on lines of their own. Every
 * other dollar is a price, and escaped.
 */
export function settleDollars(text: string): string {
  if (!text.includes('$')) return text
  return replaceOutsideCode(text, DOLLARS, (match) => {
    const [written, formula] = match
    if (PRICE.test(written)) return written.replaceAll('$', '\\$')
    if (formula === undefined) return written.startsWith('$') ? inlineFormula(written) : written
    if (!LOOKS_LIKE_FORMULA.test(formula)) return written.replaceAll('$', '\\$')
    return displayBlock(formula, match)
  })
}

interface Formula {
  from: number
  to: number
  tex: string
  isDisplayed: boolean
}

/** The formulas between dollars, by the same rules, for who draws a text without rewriting it. */
export function* formulasOf(text: string): Generator<Formula> {
  if (!text.includes('$')) return
  for (const { 0: written, 1: displayed, index } of matchesOutsideCode(text, DOLLARS)) {
    if (PRICE.test(written) || !written.startsWith('$')) continue
    if (displayed !== undefined && !LOOKS_LIKE_FORMULA.test(displayed)) continue
    const tex = (displayed ?? written.slice(1, -1)).trim()
    const isDisplayed = displayed !== undefined
    yield { from: index, to: index + written.length, tex, isDisplayed }
  }
}

/** Only between double dollars may a formula hold others, as in "$\\$5 \\cdot 2$". */
const inlineFormula = (written: string) =>
  written.includes('\\$') ? `$$ ${written.slice(1, -1)} $$` : written

const LINE_REACH = 200
const CONTAINER = /^([ \t>]*)((?:[-*+]|\d+[.)])[ \t]+)?/

/** Every line of the block must stay within the quote or list item in which the formula stands. */
function displayBlock(formula: string, { 0: written, index, input }: RegExpExecArray): string {
  const before =
    input
      .slice(Math.max(0, index - LINE_REACH), index)
      .split('\n')
      .at(-1) ?? ''
  const after = input.slice(index + written.length, index + written.length + LINE_REACH)
  if (before.trimStart().startsWith('|')) return `$${formula.trim()}$`

  const [container = '', outer = '', marker = ''] = CONTAINER.exec(before) ?? []
  const margin = `\n${outer}${' '.repeat(marker.length)}`
  const lines = formula.split(outer.includes('>') ? /\n[ \t>]*/ : '\n').map((line) => line.trim())
  const block = ['$$', ...lines.filter(Boolean), '$$'].join(margin)
  const startsLine = container === before
  const endsLine = /^[ \t]*(\n|$)/.test(after)
  return `${startsLine ? '' : margin}${block}${endsLine ? '' : margin}`
}

/** Whether a text with settled dollars needs the typesetter. */
export function hasFormula(text: string): boolean {
  if (!text.includes('$')) return false
  for (const [found] of matchesOutsideCode(text, /\\[\s\S]|\$/g)) if (found === '$') return true
  return false
}
