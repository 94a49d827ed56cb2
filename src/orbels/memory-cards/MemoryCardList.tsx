import type { MemoryCardItem } from '@/api/memory/memory-cards'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { MemoryCardRow } from './MemoryCardRow'
import './memory-cards.css'

interface MemoryCardListProps {
  items: MemoryCardItem[]
  allowVisibility: boolean
  /** Changes the whole list, of which this one may show a part. */
  onItemsChange: (update: (items: MemoryCardItem[]) => MemoryCardItem[]) => void
}

export function MemoryCardList({ items, allowVisibility, onItemsChange }: MemoryCardListProps) {
  const { t } = useI18n()
  if (items.length === 0) return <p className="m-memory-none">{t('memory_cards.empty')}</p>
  return (
    <ul>
      {items.map((item) => (
        <MemoryCardRow
          key={item.id}
          item={item}
          allowVisibility={allowVisibility}
          onChanged={(changed) =>
            onItemsChange((all) => all.map((known) => (known.id === item.id ? changed : known)))
          }
          onRemoved={(id) => onItemsChange((all) => all.filter((known) => known.id !== id))}
        />
      ))}
    </ul>
  )
}
