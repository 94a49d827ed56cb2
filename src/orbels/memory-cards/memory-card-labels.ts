import { ABOUT_ME_PROFILE_KEYS, type MemoryCardEvent } from '@/api/memory/memory-cards'
import { isTextKey, type Translate } from '@/foundation/i18n/translate'
import { oneOf } from '@/foundation/values/json-values'

/** What a card answers, such as where the user lives; null when it stands for itself. */
export function memoryKeyLabel(t: Translate, key: string | undefined): string | null {
  const known = oneOf(key, ABOUT_ME_PROFILE_KEYS)
  return known ? t(`memory_cards.key.${known}`) : null
}

export function memoryActionLabel(t: Translate, { action }: Pick<MemoryCardEvent, 'action'>) {
  const key = `memory_cards.action.${action}`
  return isTextKey(key) ? t(key) : action
}
