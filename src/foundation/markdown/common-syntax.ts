import { gfmFromMarkdown } from 'mdast-util-gfm'
import { gfm } from 'micromark-extension-gfm'

interface Extensions {
  micromarkExtensions?: unknown[]
  fromMarkdownExtensions?: unknown[]
}

/** A single "~" is a range in Chinese: "3~5天". */
const SYNTAX = gfm({ singleTilde: false })
const [LINKS, ...MEANINGS] = gfmFromMarkdown()

/** An address may be written with other signs for its own. To look for one takes a while. */
const MAY_HAVE_ADDRESS = /www\.|:\/\/|[@&\\]/i

/**
 * Tables, lists of tasks, footnotes, addresses: what people take for markdown beyond its beginnings. Set
 * up once for all texts, as a chat has thousands.
 */
export function commonSyntax(this: { data(): object }, text: string): void {
  const data: Extensions = this.data()
  data.micromarkExtensions = [...(data.micromarkExtensions ?? []), SYNTAX]
  data.fromMarkdownExtensions = [
    ...(data.fromMarkdownExtensions ?? []),
    MAY_HAVE_ADDRESS.test(text) ? [LINKS, ...MEANINGS] : MEANINGS,
  ]
}
