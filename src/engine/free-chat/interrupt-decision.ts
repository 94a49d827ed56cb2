import type { ChatMessage } from '@/foundation/records/chat-records'
import { asText, isRecord, oneOf } from '@/foundation/values/json-values'
import { splitThinking } from '../reply/thinking-text'

const REPLY_PHASES = ['tool', 'empty', 'thinking', 'body_early', 'body'] as const
const DECISION_SOURCES = ['strong-signal', 'rule', 'aux'] as const

/** How far a running reply has come. */
type ReplyPhase = (typeof REPLY_PHASES)[number]

/** What a message that arrives during a reply does to it. */
export interface InterruptDecision {
  action: 'interrupt' | 'continue'
  reason: string
  /** The message deserves an answer of its own. */
  valuableFollowUp: boolean
  shouldMergeIntoNewReply: false
  /** "aux" comes from servers only. */
  source: (typeof DECISION_SOURCES)[number]
  phase: ReplyPhase
}

const EARLY_BODY_CHARS = 100

function classifyReplyPhase(text: string, hasRunningTool: boolean): ReplyPhase {
  if (hasRunningTool) return 'tool'
  const { body, thinking, partial } = splitThinking(text)
  if (!body) return thinking || partial ? 'thinking' : 'empty'
  return body.length < EARLY_BODY_CHARS ? 'body_early' : 'body'
}

interface FreeChatMoment {
  newUserMessage: string
  /** The text of the running reply. */
  assistantCanonicalContent: string
  hasRunningTool: boolean
}

/** The messages that a reply has written: a long one goes through several. */
const partsOf = (messages: readonly ChatMessage[], { id, logicalTurnId }: ChatMessage) =>
  messages.filter(
    (message) => message.id === id || (logicalTurnId && message.logicalTurnId === logicalTurnId),
  )

/** What the chat held when the user wrote this. */
function messagesBefore(messages: readonly ChatMessage[], userText: string): ChatMessage[] {
  const text = userText.trim()
  const isWritten = ({ role, content }: ChatMessage) => role === 'user' && content.trim() === text
  const index = messages.findLastIndex(isWritten)
  return messages.slice(0, index < 0 ? undefined : index)
}

/** Whether a reply was being written when the user wrote this. A later one may be its very answer. */
export function wasUnderWay(
  messages: readonly ChatMessage[],
  reply: ChatMessage,
  userText: string,
): boolean {
  return partsOf(messagesBefore(messages, userText), reply).length > 0
}

/** Whether a reply answers what the user wrote last before this. */
function isFollowedUp(
  messages: readonly ChatMessage[],
  reply: ChatMessage,
  userText: string,
): boolean {
  const before = messagesBefore(messages, userText)
  const isUser = ({ role }: ChatMessage) => role === 'user'
  const last = before.findLast(isUser)
  if (reply.replyToMessageIds) return reply.replyToMessageIds.some((id) => id === last?.id)
  const [begin] = partsOf(before, reply)
  return begin !== undefined && before.lastIndexOf(begin) > before.findLastIndex(isUser)
}

/** Decides whether the running reply makes way for a message that the chat has just got. */
export function decideInterrupt(
  messages: readonly ChatMessage[],
  reply: ChatMessage | undefined,
  newUserMessage: string,
): InterruptDecision {
  const parts = reply ? partsOf(messages, reply) : []
  const decision = classifyFreeChatInterrupt({
    newUserMessage,
    assistantCanonicalContent: parts.map(({ content }) => content).join('\n\n'),
    // Also one that has ended: a reply that makes way begins again, and would do its work twice.
    hasRunningTool: parts.some(({ toolExecutions }) => toolExecutions?.length),
  })
  if (!reply || decision.action === 'continue') return decision
  const goOn = (reason: string) => ({ ...decision, action: 'continue' as const, reason })
  if (!wasUnderWay(messages, reply, newUserMessage)) {
    return goOn('The reply began after the message — it may be its answer')
  }
  if (decision.source === 'strong-signal' || isFollowedUp(messages, reply, newUserMessage)) {
    return decision
  }
  return goOn('Others wait before the message — the reply would only begin again')
}

/** What a message means for a reply that has come so far. */
export function classifyFreeChatInterrupt({
  newUserMessage,
  assistantCanonicalContent,
  hasRunningTool,
}: FreeChatMoment): InterruptDecision {
  const phase = classifyReplyPhase(assistantCanonicalContent, hasRunningTool)
  const isTrivial = isAcknowledgement(newUserMessage)
  const decide = (
    action: InterruptDecision['action'],
    reason: string,
    valuableFollowUp: boolean,
    source: InterruptDecision['source'] = 'rule',
  ): InterruptDecision => ({
    action,
    reason,
    valuableFollowUp,
    shouldMergeIntoNewReply: false,
    source,
    phase,
  })

  if (isStopIntent(newUserMessage)) {
    return decide('interrupt', 'Strong interrupt / stop signal from user', true, 'strong-signal')
  }
  if (isContinueIntent(newUserMessage)) {
    const reason = 'Continue-intent follow-up — keep current reply; repay afterward'
    return decide('continue', reason, true)
  }
  if (phase === 'tool') {
    return decide('continue', 'Tool call in progress — do not interrupt', !isTrivial)
  }
  if (phase === 'body' || phase === 'body_early') {
    const reason = 'Assistant body already started — keep writing; new message is reply debt'
    return decide('continue', reason, !isTrivial)
  }
  if (isTrivial) return decide('continue', 'Trivial ack / emoji — keep current answer', false)
  const reason =
    'Valuable follow-up while still thinking — stop and keep partial; repay new debt next'
  return decide('interrupt', reason, true)
}

/** The decision of a server, whose actions have more names. */
export function normalizeInterruptDecision(answer: unknown): InterruptDecision {
  const decision = isRecord(answer) ? answer : {}
  const isInterrupt = decision.action === 'interrupt' || decision.action === 'interrupt_discard'
  return {
    action: isInterrupt ? 'interrupt' : 'continue',
    reason: asText(decision.reason) ?? '',
    valuableFollowUp: Boolean(decision.valuableFollowUp),
    shouldMergeIntoNewReply: false,
    source: oneOf(decision.source, DECISION_SOURCES) ?? 'rule',
    phase: oneOf(decision.phase, REPLY_PHASES) ?? 'empty',
  }
}

/** What a short message says about the reply that is being written. */

const END = /[.!?…。！？\s]*$/.source

const STOP = new RegExp(
  `^(停|停止|别说了|打住|等等|等一下|不对|听我说|stop|wait|hold on|never ?mind|shut up)${END}`,
  'i',
)

const CONTINUE = new RegExp(
  `^((帮我)?继续[搞做弄吧啊呀]?(一下|下)?|接着|然后|往下|下一步|继续吧|go on|continue|keep going)${END}`,
  'i',
)
const LONGEST_CONTINUE_WISH = 20

const ACKNOWLEDGEMENT =
  /^(ok|okay|嗯+|好|好的|收到|谢谢|thanks?|thx|👍|🙏|哈{2,}|haha+|lol|继续|go on|go ahead)[.!?…。！？]*$/iu
const EMOJI_ONLY = /^[\p{Emoji_Presentation}\p{Extended_Pictographic}\s.!?…。！？,~，、]*$/u
/** Invisible parts of an emoji: a variation selector, a joiner. */
const EMOJI_JOINTS = /\u{fe0f}|\u{200d}/gu

export function isStopIntent(message: string): boolean {
  return STOP.test(message.trim())
}

function isContinueIntent(message: string): boolean {
  const text = message.trim()
  const isWish = text.length <= LONGEST_CONTINUE_WISH && /^(帮我)?继续/.test(text)
  return isWish || CONTINUE.test(text)
}

/** Needs no answer of its own. */
function isAcknowledgement(message: string): boolean {
  const text = message.trim()
  return (
    text.length <= 2 ||
    ACKNOWLEDGEMENT.test(text) ||
    EMOJI_ONLY.test(text.replace(EMOJI_JOINTS, ''))
  )
}

const THANKS = /^(thanks|thank you|thx|谢+|谢谢[你您啦了]|多谢)[\s.!…。！~]*$/i
const EMOJI = /^[\p{Emoji_Presentation}\p{Extended_Pictographic}\s]+[.!…。！~]*$/u

/** Nothing else goes without an answer: "ok", "no" or "B" may settle what an agent has asked. */
export const isThanks = (message: string): boolean =>
  THANKS.test(message) || EMOJI.test(message.replace(EMOJI_JOINTS, ''))
