const ACCOUNT_SCOPE_ANONYMOUS_PREFIX = 'acct:anonymous:'

/** Fired on the window: whoever shows account-scoped values reads them again. */
export const ACCOUNT_SCOPE_CHANGED_EVENT = 'orbel-account-scope-changed'

let prefix = ACCOUNT_SCOPE_ANONYMOUS_PREFIX

/** From now on the scoped keys of local storage are those of this account. */
export function setAccountScope(userId?: string | null): void {
  const id = userId?.trim()
  prefix = id ? `acct:${id}:` : ACCOUNT_SCOPE_ANONYMOUS_PREFIX
  globalThis.window?.dispatchEvent(new Event(ACCOUNT_SCOPE_CHANGED_EVENT))
}

export function accountScopedKey(key: string): string {
  return prefix + key
}
