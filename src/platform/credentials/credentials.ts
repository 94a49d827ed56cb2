const CREDENTIAL_NAMES = ['access-token', 'llm-proxy-key'] as const
export type CredentialName = (typeof CREDENTIAL_NAMES)[number]

/** The device's safe place for the two secrets of an account. */
export interface CredentialStore {
  read(name: CredentialName): Promise<string | null>
  write(name: CredentialName, value: string): Promise<void>
  remove(name: CredentialName): Promise<void>
}

/** Both secrets in memory, so that nobody has to wait for them, with the safe place behind. */
export interface Credentials {
  get(name: CredentialName): string | null
  /** Known at once and stored in the order of the calls; null removes. */
  set(name: CredentialName, value: string | null): void
  /** Ends when everything set so far has reached the safe place, or has failed to. */
  stored(): Promise<void>
}

/** Start-up waits for this before it builds the client. */
export async function loadCredentials(store: CredentialStore): Promise<Credentials> {
  const values = new Map<CredentialName, string | null>()
  for (const name of CREDENTIAL_NAMES) {
    // A secret that cannot be read is as good as none: the user signs in again.
    values.set(name, await store.read(name).catch(() => null))
  }
  const kept = new Map(values)
  let queue = Promise.resolve()

  async function keep(name: CredentialName, value: string | null): Promise<void> {
    if (value === kept.get(name)) return
    await (value === null ? store.remove(name) : store.write(name, value))
    kept.set(name, value)
  }

  return {
    get: (name) => values.get(name) ?? null,

    set(name, value) {
      values.set(name, value)
      queue = queue
        .then(() => keep(name, value))
        .catch((error) => console.warn('[Auth] A credential could not be stored:', error))
    },

    stored: () => queue,
  }
}
