/** A quote whose first line is "[!type] title" stands out as a callout. */

const CALLOUT_TITLES: Record<string, string> = {
  note: 'Note',
  abstract: 'Abstract',
  info: 'Info',
  todo: 'Todo',
  tip: 'Tip',
  success: 'Success',
  question: 'Question',
  warning: 'Warning',
  failure: 'Failure',
  danger: 'Danger',
  bug: 'Bug',
  example: 'Example',
  quote: 'Quote',
}

const CALLOUT_ICONS: Record<string, string> = {
  note: '✎',
  abstract: '☰',
  info: 'ℹ',
  todo: '☐',
  tip: '🔥',
  success: '✓',
  question: '?',
  warning: '⚠',
  failure: '✗',
  danger: '⚡',
  bug: '🐞',
  example: '✎',
  quote: '❝',
}

/** Whether it can be folded, and how it begins: "+" open, "-" closed. */
export type CalloutFold = '' | '+' | '-'

export interface CalloutHeader {
  type: string
  title: string
  fold: CalloutFold
}

const knownEntry = (table: Record<string, string>, type: string) =>
  Object.hasOwn(table, type) ? table[type] : undefined

const normalizeCalloutType = (type: string): string => type.trim().toLowerCase() || 'note'

function calloutTitle(type: string, title: string): string {
  const known = normalizeCalloutType(type)
  return title.trim() || knownEntry(CALLOUT_TITLES, known) || capitalized(known)
}

const capitalized = (word: string) => word.charAt(0).toUpperCase() + word.slice(1)

export const calloutIcon = (type: string): string =>
  knownEntry(CALLOUT_ICONS, normalizeCalloutType(type)) ?? '✎'

const HEADER = /^\[!([\w-]+)\]([+-]?)\s*(.*)$/

/** Reads the first line of a quote, without its mark. */
export function parseCalloutHeader(line: string): CalloutHeader | null {
  const match = HEADER.exec(line)
  if (!match) return null
  const type = normalizeCalloutType(match[1] ?? '')
  return { type, title: calloutTitle(type, match[3] ?? ''), fold: (match[2] ?? '') as CalloutFold }
}

/** Reads a line of a note's source. */
export function parseCalloutLine(line: string): CalloutHeader | null {
  const quoted = /^>\s?(.*)$/.exec(line)
  return quoted && parseCalloutHeader(quoted[1] ?? '')
}
