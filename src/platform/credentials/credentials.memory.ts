import type { CredentialName, CredentialStore } from './credentials'

/** Secrets that end with the page: for tests, and for pages without access to cryptography. */
export function createMemoryCredentials(): CredentialStore {
  const secrets = new Map<CredentialName, string>()
  return {
    read: async (name) => secrets.get(name) ?? null,
    async write(name, value) {
      secrets.set(name, value)
    },
    async remove(name) {
      secrets.delete(name)
    },
  }
}
