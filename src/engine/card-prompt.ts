import { ABOUT_ME_PROFILE_KEYS, type MemoryCardItem } from '@/api/memory/memory-cards'
import type { CloudOrbelRecord } from '@/api/orbels/cloud-orbel-records'
import { oneOf } from '@/foundation/values/json-values'

type Sharing = Pick<CloudOrbelRecord, 'id' | 'peerSharingMode' | 'contributeShared'>

/** Of each kind; the newest ones. They go out with each message, and small models have little room. */
const MAX_LETTERS = 3000

/**
 * What the agent of a chat reads of the user's cards: those they wrote for all orbels, its own, and what
 * the other orbels share with it. An agent on a device is no orbel.
 */
export function cardPrompt(
  cards: MemoryCardItem[],
  orbels: Sharing[],
  self: Sharing | undefined,
): string | undefined {
  const others = self?.peerSharingMode === 'own' ? [] : orbels
  const sharing = others.filter(({ contributeShared }) => contributeShared !== false)
  const isShared = ({ orbelId, visibility }: MemoryCardItem) =>
    visibility === 'shared' && sharing.some(({ id }) => id === orbelId)
  const isOwn = ({ orbelId }: MemoryCardItem) => self !== undefined && orbelId === self.id
  const line = (card: MemoryCardItem) => {
    // Of any other key the user sees nothing: a page that an agent has read may have put orders there.
    const key = oneOf(card.key, ABOUT_ME_PROFILE_KEYS)
    const fact = [key, card.content.replace(/\s+/g, ' ')].filter(Boolean).join(': ')
    // What the user takes back, they may have said to another orbel.
    return self && card.orbelId && !card.lockedByUser ? `- ${fact} (card ${card.id})` : `- ${fact}`
  }
  const section = (title: string, told: (card: MemoryCardItem) => boolean) => {
    const newestLast = cards
      .filter(told)
      .toSorted((card, next) => card.updatedAt.localeCompare(next.updatedAt))
    const lines = newestLast.map(line)
    let letters = 0
    const last = lines.findLastIndex(({ length }) => {
      letters += length
      return letters > MAX_LETTERS
    })
    return lines.length > 0 ? [[title, ...lines.slice(last + 1)].join('\n')] : []
  }
  const sections = [
    ...section('The user says of themselves, which comes first:', ({ orbelId }) => !orbelId),
    ...section(
      'Noted of the user in earlier chats:',
      (card) => card.block === 'peer' && (isOwn(card) || isShared(card)),
    ),
    ...section('Agreed with the user:', (card) => card.block === 'agreement' && isOwn(card)),
  ]
  return sections.join('\n\n') || undefined
}
