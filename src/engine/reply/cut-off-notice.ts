import { closeThinkingIfOpen, isThinkingBlockOpen } from './thinking-text'

/** The notices at the end of a reply that was cut off. Stored replies are recognised by them. */
export const OUTPUT_LIMIT_NOTICE = '*(⚠️ Output token limit reached. Reply "Continue" to proceed.)*'
export const REASONING_LIMIT_NOTICE =
  '*(⚠️ Output token limit reached during deep reasoning. Reply "Continue" to proceed.)*'
export const toolRoundsNotice = (rounds: number) =>
  `*(⚠️ Maximum tool execution turns (${rounds}) reached. Reply "Continue" to proceed.)*`

const NOTICE_START = /Output token limit reached|Maximum tool execution turns/
const NOTICE = new RegExp(`\\n*\\*\\(\\u26a0\\ufe0f? (?:${NOTICE_START.source})[\\s\\S]*?\\)\\*`)

export function hasCutOffNotice(text: string): boolean {
  return NOTICE_START.test(text)
}

/** Ends the reasoning of a finished reply, and keeps a notice that came during it visible. */
export function closeThinkingBeforeNotice(text: string): string {
  if (!hasCutOffNotice(text) || !isThinkingBlockOpen(text)) return text
  const notice = NOTICE.exec(text)?.[0]
  if (!notice) return closeThinkingIfOpen(text)
  return `${closeThinkingIfOpen(text.replace(NOTICE, ''))}\n\n${notice.trimStart()}`
}
