import { expect, test } from 'vitest'
import { quoteFinder } from '@/client/local-tools/quoted-texts'
import { detectProtocolLeaks } from '@/engine/markers/protocol-leaks'
import { findNamedToolMarkers, parseToolMarker } from '@/engine/markers/tool-markers'
import { withoutCutOffNotices } from '@/engine/reply/cut-off-notice'
import { lastPlainLine, namedText } from '@/engine/reply/plain-line'
import { splitThinking, stripProtocolMarkers, stripThinking } from '@/engine/reply/thinking-text'
import { cutLists } from '@/foundation/markdown/cut-lists'
import { isEndlessFormula } from '@/foundation/markdown/formulas/length'
import { formulasOf } from '@/foundation/markdown/formulas/text'
import { splitMarkdown } from '@/foundation/markdown/pieces'
import { toMarkdown } from '@/foundation/markdown/to-markdown'
import { parsePackComments } from '@/talk/pack/comments/comments'
import { scanTextForSecrets } from '@/talk/paste-guard/secret-scan'
import { removeImageEmbeds } from '@/vault/files/image-embeds'
import { listOutgoingLinks } from '@/vault/files/note-links'
import { parseFrontMatter } from '@/vault/text/front-matter'
import { findHeadingOffset } from '@/vault/text/note-headings'
import { noteSections, piecesOfSection } from '@/vault/text/note-markdown'
import { findDeliveryLinks, findMentionedWorkspacePaths } from '@/vault/workspace/delivery-links'
import { messageSnippet } from './message-list/message-snippet'
import { collectMessageLinks } from './panel/message-links'

/** All that looks for something in texts which agents, models and other people write. */
const READERS: Record<string, (text: string) => unknown> = {
  toMarkdown,
  splitMarkdown,
  cutLists: (text) => cutLists([text, text]),
  isEndlessFormula: (text) => isEndlessFormula(`\\def\\a{x}${text}`),
  formulasOf: (text) => [...formulasOf(text)],
  detectProtocolLeaks,
  findNamedToolMarkers,
  parseToolMarker,
  quoteFinder: (content) =>
    quoteFinder([{ id: 'a', role: 'user', content, createdAt: '' }])(content, ''),
  withoutCutOffNotices,
  lastPlainLine: (content) => lastPlainLine([{ content }]),
  namedText,
  splitThinking,
  stripProtocolMarkers,
  stripThinking,
  parsePackComments,
  scanTextForSecrets,
  parseFrontMatter: (text) => parseFrontMatter(`---\n${text}\n---\n`),
  piecesOfNote: (text) => [...noteSections(text)].flatMap(piecesOfSection),
  removeImageEmbeds: (text) => removeImageEmbeds(text, 'a.png'),
  listOutgoingLinks: (text) => listOutgoingLinks('a.md', text, () => false),
  findHeadingOffset: (text) => findHeadingOffset(text, 'a'),
  findDeliveryLinks,
  findMentionedWorkspacePaths,
  messageSnippet: (content) =>
    messageSnippet({ content } as never, ((key: string) => key) as never),
  collectMessageLinks: (content) =>
    collectMessageLinks({ id: 'a', role: 'assistant', content, createdAt: '' }),
}

const PIECES = [
  ...[
    '[',
    '[[',
    '![[',
    '![',
    '](',
    '[a](https://a.example/b ',
    '[a](',
    '![](http://',
    'https://',
    'a',
  ],
  ...['$', '\\$', '$$', '$ ', '\\(', '\\[', '\\begin{align}', '\\def\\a{', '\\a'],
  ...[
    '`',
    '``` ',
    '```\n',
    '*',
    '**',
    '**：',
    '|',
    '| a |\n',
    '|-|-|\n',
    '> ',
    '- ',
    '1. a\n',
    '#',
  ],
  ...[
    '<',
    '<b>',
    '<!--',
    '<think>',
    '</think>',
    '<orbel-tool>',
    '<orbel-tool name="',
    '[TOOL_CALL]',
  ],
  ...[
    '"',
    '{"a":',
    "'",
    ':',
    ',',
    ' ',
    '\n',
    '\n\n',
    ' \n',
    '\t',
    '-',
    '.',
    '/workspace/',
    'sk-',
    'eyJ',
    'eyJa.',
  ],
]
const LETTERS = 100_000
/** Half a minute's work for a pattern that shares them out between three of its parts in each way. */
const BLANKS = ' '.repeat(4000)
/** Thousands of times what an honest text of that length takes, and far less than an hour's wait. */
const LIMIT_MS = 3000

test.each(Object.entries(READERS))('%s is soon done with whatever repeats itself', (_, read) => {
  // With the last letter, the engine can't skip a pattern that has such letters itself.
  const repeated = PIECES.map((piece) => `${piece.repeat(LETTERS / piece.length)}字`)
  const unended = PIECES.map((piece) => piece + BLANKS)
  const slow = [...repeated, ...unended].filter((text) => {
    const before = process.cpuUsage()
    read(text)
    const { user } = process.cpuUsage(before)
    return user / 1000 > LIMIT_MS
  })
  expect(slow.map((text) => text.slice(0, 40))).toEqual([])
})
