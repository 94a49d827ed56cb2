/*
 * Remembers in local storage how the user last signed in, as one JSON record that is read with
 * defaults and updated in part.
 */
import { readLocalJson, writeLocal } from '@/foundation/state/local-store'
import { asPlainObject, asText } from '@/foundation/values/json-values'

const KEY = 'orbel-login-prefs'

export type LoginMethod = 'sms' | 'password'

/** How the device's user signed in last. The password is never kept. */
interface LoginPrefs {
  method: LoginMethod
  username: string
  phone: string
}

export function loadLoginPrefs(): LoginPrefs {
  // Stored data is not relied on: any method other than 'password' becomes 'sms', and absent texts
  // become empty.
  const stored = asPlainObject(readLocalJson(KEY)) ?? {}
  return {
    method: stored.method === 'password' ? 'password' : 'sms',
    username: asText(stored.username) ?? '',
    phone: asText(stored.phone) ?? '',
  }
}

/**
 * Merges over the stored record, so saving `{ method: 'password' }` keeps the username and phone.
 */
export function saveLoginPrefs(changes: Partial<LoginPrefs>): void {
  writeLocal(KEY, JSON.stringify({ ...loadLoginPrefs(), ...changes }))
}
