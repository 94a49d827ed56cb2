import { asText, oneOf } from '../values/json-values'
import { listOf, orElse, recordReader } from '../values/record-reader'
import type { MessageReaction } from './chat-records'

/** What the picker offers, in its order. */
export const REACTION_EMOJIS = ['👍', '❤️', '😂', '🎉', '🤔', '👀', '🙏', '👎'] as const

const readReactions = listOf(
  recordReader<MessageReaction>(
    {
      emoji: asText,
      by: (value) => oneOf(value, ['user', 'assistant']),
      createdAt: orElse(asText, ''),
    },
    {},
  ),
)

/** The valid reactions of a server's or a stored message; nothing when there are none. */
export function normalizeReactions(value: unknown): MessageReaction[] | undefined {
  const reactions = readReactions(value)
  return reactions?.length ? reactions : undefined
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
