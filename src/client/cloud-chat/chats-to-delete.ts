import { accountScopedKey } from '@/foundation/records/account-scope'
import { readLocalJson, removeLocal, writeLocal } from '@/foundation/state/local-store'
import { asList, asText } from '@/foundation/values/json-values'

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
