import { isRecord } from '../values/json-values'
import type { MessageReaction } from './chat-records'

/** What the picker offers, in its order. */
export const REACTION_EMOJIS = ['👍', '❤️', '😂', '🎉', '🤔', '👀', '🙏', '👎'] as const

/** The valid reactions of a server's or a stored message; nothing when there are none. */
export function normalizeReactions(value: unknown): MessageReaction[] | undefined {
  if (!Array.isArray(value)) return undefined
  const reactions = value.filter(
    (entry) =>
      isRecord(entry) &&
      typeof entry.emoji === 'string' &&
      (entry.by === 'user' || entry.by === 'assistant'),
  ) as MessageReaction[]
  return reactions.length > 0 ? reactions : undefined
}

/** The user has each emoji at most once; the assistant's reactions stay as they are. */
export function toggleUserReaction(
  reactions: readonly MessageReaction[] | undefined,
  emoji: string,
  on: boolean,
  time = new Date().toISOString(),
): MessageReaction[] {
  const others = (reactions ?? []).filter(
    (reaction) => reaction.by !== 'user' || reaction.emoji !== emoji,
  )
  return on ? [...others, { emoji, by: 'user', createdAt: time }] : others
}
