import type { DBSchema, IDBPDatabase } from 'idb'
import { openDatabase } from '../open-database'
import type { CredentialName, CredentialStore } from './credentials'
import { createMemoryCredentials } from './credentials.memory'

interface SecretRecords extends DBSchema {
  keys: { key: 'secrets'; value: CryptoKey }
  secrets: { key: CredentialName; value: { iv: Uint8Array<ArrayBuffer>; sealed: ArrayBuffer } }
}

/**
 * Keeps the secrets encrypted under a key that no script can read out, so that a copy of the
 * browser's storage gives nobody the account.
 */
export async function openBrowserCredentials(
  databaseName = 'orbel-credentials',
): Promise<CredentialStore> {
  // Pages served without HTTPS from anywhere but this computer have no cryptography.
  if (!globalThis.crypto?.subtle) return createMemoryCredentials()

  const database = await openDatabase<SecretRecords>(databaseName, {
    upgrade(created) {
      created.createObjectStore('keys')
      created.createObjectStore('secrets')
    },
  })
  const key = await keyOf(database)

  return {
    async read(name) {
      const secret = await database.get('secrets', name)
      if (!secret) return null
      const opened = await crypto.subtle.decrypt(
        { name: 'AES-GCM', iv: secret.iv },
        key,
        secret.sealed,
      )
      return new TextDecoder().decode(opened)
    },

    async write(name, value) {
      const iv = crypto.getRandomValues(new Uint8Array(12))
      const sealed = await crypto.subtle.encrypt(
        { name: 'AES-GCM', iv },
        key,
        new TextEncoder().encode(value),
      )
      await database.put('secrets', { iv, sealed }, name)
    },

    remove: (name) => database.delete('secrets', name),
  }
}

/** The key of this browser, made on first use; of two tabs that start at once, one makes it. */
async function keyOf(database: IDBPDatabase<SecretRecords>): Promise<CryptoKey> {
  const made = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, [
    'encrypt',
    'decrypt',
  ])
  const change = database.transaction('keys', 'readwrite')
  const known = await change.store.get('secrets')
  if (!known) await change.store.put(made, 'secrets')
  await change.done
  return known ?? made
}
