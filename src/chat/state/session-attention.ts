import { readLocalJson, writeLocal } from '@/foundation/state/local-store'
import { asPlainObject } from '@/foundation/values/json-values'

const STORAGE_KEY = 'orbel_session_attention'

/** What happened in a chat while the user was elsewhere. */
export type Attention = 'done' | 'error'
export type SessionAttention = Readonly<Record<string, Attention>>

export function readSessionAttention(): SessionAttention {
  const stored = Object.entries(asPlainObject(readLocalJson(STORAGE_KEY)) ?? {})
  return Object.fromEntries(
    stored.filter((entry): entry is [string, Attention] =>
      ['done', 'error'].includes(String(entry[1])),
    ),
  )
}

export function writeSessionAttention(attention: SessionAttention): void {
  writeLocal(STORAGE_KEY, JSON.stringify(attention))
}
