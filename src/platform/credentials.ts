export type CredentialName = 'access-token' | 'llm-proxy-key'

/** The device's safe place for the two secrets of an account. */
export interface CredentialStore {
  read(name: CredentialName): Promise<string | null>
  write(name: CredentialName, value: string): Promise<void>
  remove(name: CredentialName): Promise<void>
}
