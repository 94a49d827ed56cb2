import type { MemoryCardItem, MemoryCardSuggestion } from '@/api/memory/memory-cards'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { Translate } from '@/foundation/i18n/translate'
import { memoryKeyLabel } from './memory-card-labels'

interface MemoryCardSuggestionsProps {
  suggestions: MemoryCardSuggestion[]
  /** All cards of the user, among them those that the suggestions name. */
  items: MemoryCardItem[]
}

/** What does not fit together among the cards. */
export function MemoryCardSuggestions({ suggestions, items }: MemoryCardSuggestionsProps) {
  const { t } = useI18n()
  return (
    <ul className="m-memory-suggestions">
      {suggestions.map((suggestion) => {
        const { type, orbelId = '', block = '', key = '', itemIds = [] } = suggestion
        const named = items.filter(({ id }) => itemIds.includes(id))
        return (
          <li key={[type, orbelId, block, key, ...itemIds].join()}>
            {suggestionText(t, suggestion, items)}
            {named.length > 0 && (
              <ul>
                {named.map(({ id, content, authorName }) => (
                  <li key={id}>{[content, authorName].filter(Boolean).join(' — ')}</li>
                ))}
              </ul>
            )}
          </li>
        )
      })}
    </ul>
  )
}

function suggestionText(
  t: Translate,
  { type, orbelId, count = 0, block, key }: MemoryCardSuggestion,
  items: MemoryCardItem[],
): string {
  if (type === 'full') {
    const name = items.find((item) => item.orbelId === orbelId)?.authorName ?? ''
    const title = block === 'peer' ? 'memory_cards.peer_title' : 'memory_cards.agreement_title'
    return t('memory_cards.suggestions.full', { name, count, block: t(title) })
  }
  if (type === 'conflict') {
    return t('memory_cards.suggestions.conflict', { key: memoryKeyLabel(t, key) ?? key ?? '' })
  }
  return t(`memory_cards.suggestions.${type === 'duplicate' ? type : 'stale'}`)
}
