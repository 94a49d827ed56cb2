import { asBoolean, oneOf } from '../values/json-values'
import type { FreeChatCut, NarrationPolicy, ResponseMode, SessionChatPrefs } from './chat-records'

export const RESPONSE_MODES = ['default', 'detailed', 'high-responsiveness'] as const
export const NARRATION_POLICIES = ['accumulate', 'discard-short', 'discard'] as const

export function resolveResponseMode(chat: { responseMode?: unknown }): ResponseMode {
  return oneOf(chat.responseMode, RESPONSE_MODES) ?? 'default'
}

/** Copies the server's preferences onto a chat. What the server does not mention stays as it is. */
export function applySessionChatPrefs(
  target: SessionChatPrefs,
  source: { readonly [Field in keyof SessionChatPrefs]?: unknown },
): void {
  if (typeof source.freeChat === 'boolean') target.freeChat = source.freeChat ? true : undefined
  if (typeof source.freeChatPairReorder === 'boolean') {
    target.freeChatPairReorder = source.freeChatPairReorder
  }
  if (typeof source.showReplyLinks === 'boolean') target.showReplyLinks = source.showReplyLinks

  // In these three a value that means nothing clears the choice.
  if (source.showProcess !== undefined) target.showProcess = asBoolean(source.showProcess)
  if (source.responseMode !== undefined) {
    target.responseMode = oneOf(source.responseMode, RESPONSE_MODES)
  }
  if (source.narrationPolicy !== undefined) {
    target.narrationPolicy = oneOf(source.narrationPolicy, NARRATION_POLICIES)
  }

  if (Array.isArray(source.freeChatCuts)) {
    target.freeChatCuts = source.freeChatCuts as FreeChatCut[]
  }
}

/** A change of preferences; null clears a choice. */
export interface ChatPrefsPatch {
  freeChat?: boolean
  pairReorder?: boolean
  showReplyLinks?: boolean
  showProcess?: boolean
  responseMode?: ResponseMode | null
  narrationPolicy?: NarrationPolicy | null
}

/** The request body for the server, which reads the pair order under either of two names. */
export function buildChatPrefsPatch(patch: ChatPrefsPatch): Record<string, unknown> | null {
  const body = {
    freeChat: patch.freeChat,
    pairReorder: patch.pairReorder,
    freeChatPairReorder: patch.pairReorder,
    showReplyLinks: patch.showReplyLinks,
    showProcess: patch.showProcess,
    responseMode: patch.responseMode,
    narrationPolicy: patch.narrationPolicy,
  }
  const given = Object.entries(body).filter(([, value]) => value !== undefined)
  return given.length > 0 ? Object.fromEntries(given) : null
}
