import { fitChineseToMarkdown } from './chinese-text'
import { normalizeLatexDelimiters, settleDollars } from './formulas/text'
import { wikilinksToMarkdownLinks } from './wikilink-text'

const STEPS = [normalizeLatexDelimiters, settleDollars, fitChineseToMarkdown]

/** A text as people and models write it, made into markdown that means the same. */
export const toMarkdown = (text: string, isNote = false): string =>
  STEPS.reduce((written, step) => step(written), wikilinksToMarkdownLinks(text, isNote))
