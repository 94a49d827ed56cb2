import { asList, asText } from '@/foundation/json-values'
import { readLocalJson, removeLocal, writeLocal } from '@/foundation/local-store'
import { accountScopedKey } from '@/foundation/records/account-scope'

/**
 * Which chats the present account has deleted without the server knowing it yet. They are told to
 * it later; until then its listing must not bring them back.
 */
export function chatsToDelete() {
  const key = accountScopedKey('orbel_chats_to_delete')
  const ids = () => asList(readLocalJson(key)).flatMap((id) => asText(id) ?? [])
  const store = (changed: string[]) =>
    changed.length > 0 ? writeLocal(key, JSON.stringify(changed)) : removeLocal(key)
  return {
    ids,
    add: (id: string) => void store([...new Set([...ids(), id])]),
    remove: (id: string) => void store(ids().filter((other) => other !== id)),
  }
}
