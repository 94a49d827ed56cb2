import { SecureStorage } from '@aparajita/capacitor-secure-storage'
import type { CredentialStore } from './credentials'

/** The phone's keychain or keystore. */
export const deviceCredentials: CredentialStore = {
  read: (name) => SecureStorage.getItem(name),
  write: (name, value) => SecureStorage.setItem(name, value),
  remove: (name) => SecureStorage.removeItem(name),
}
