import { asText, oneOf } from '@/foundation/values/json-values'
import type { AgentTool } from '../agent/agent-tool'
import { requiredText } from '../core/request-body'
import type { OrbelStore } from '../orbels/orbel-store'
import type { CardStore } from './cards'

/** How an orbel notes, changes and takes back what it knows of the user. */
export const cardTool = (cards: CardStore, orbels: OrbelStore): AgentTool => ({
  name: 'memory.card.edit',
  description:
    'Remember a short fact about the user or an agreement with them, change one, or take it back. Never for secrets: other agents read it too.',
  parameters: {
    type: 'object',
    required: ['content'],
    properties: {
      content: { type: 'string', description: 'The fact in a few words; empty takes it back' },
      id: { type: 'string', description: 'The card to change; a new one without it' },
      block: { type: 'string', enum: ['peer', 'agreement'] },
      key: { type: 'string', description: 'Such as name, language, location or occupation' },
    },
  },
  run(args, { account, chat }) {
    const sessionId = chat.id
    // Models copy it as they read it: "card 7".
    const cardId = asText(args.id)?.replace(/^card /, '')
    const item = cards.all(account).find(({ id }) => id === cardId)
    if (cardId && !item) throw new Error('There is no such card. For a new one, leave out the id.')
    if (item?.lockedByUser) throw new Error('The user edited this card: it stays as it is.')
    if (item && !args.content) {
      cards.remove(account, item, { action: 'retract', sessionId })
      return { text: `Took back card ${item.id}`, summary: `− ${item.content}` }
    }
    const content = requiredText(args, 'content')
    const card = item
      ? cards.change(account, item, { content }, { action: 'update', sessionId })
      : cards.add(
          account,
          {
            content,
            orbelId: orbels.keeperOf(chat)?.id,
            key: asText(args.key),
            block: oneOf(args.block, ['peer', 'agreement']) ?? 'peer',
          },
          { action: 'add', sessionId },
        )
    return { text: `Saved card ${card.id}`, summary: content }
  },
})
