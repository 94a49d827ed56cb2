import { closeThinkingIfOpen, isThinkingBlockOpen, replyBodyText } from './thinking-text'

/** The notices at the end of a reply that was cut off. Stored replies are recognised by them. */
export const outputLimitNotice = (reply: string) =>
  replyBodyText(reply)
    ? '*(⚠️ Output token limit reached. Reply "Continue" to proceed.)*'
    : '*(⚠️ Output token limit reached during deep reasoning. Reply "Continue" to proceed.)*'
export const toolRoundsNotice = (rounds: number) =>
  `*(⚠️ Maximum tool execution turns (${rounds}) reached. Reply "Continue" to proceed.)*`

const NOTICE_START = /Output token limit reached|Maximum tool execution turns/
/** Only the first of many line ends may begin one: to try each of them takes seconds. */
const NOTICES = new RegExp(
  `(?<!\\n)\\n*\\*\\(\\u26a0\\ufe0f? (?:${NOTICE_START.source})[\\s\\S]*?\\)\\*`,
  'g',
)

export function hasCutOffNotice(text: string): boolean {
  return NOTICE_START.test(text)
}

/** For a reply that goes on: it says no longer that it was cut off. */
export function withoutCutOffNotices(text: string): string {
  return text.replace(NOTICES, '')
}

/** Ends the reasoning of a finished reply, and keeps a notice that came during it visible. */
export function closeThinkingBeforeNotice(text: string): string {
  if (!isThinkingBlockOpen(text)) return text
  const notices = text.match(NOTICES) ?? []
  const reply = closeThinkingIfOpen(withoutCutOffNotices(text))
  return [reply, ...notices.map((notice) => notice.trimStart())].join('\n\n')
}
