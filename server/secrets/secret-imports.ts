import { createHash } from 'node:crypto'
import { SECRET_ERROR_CODES } from '@/api/secrets/secret-answers'
import type { SecretImportTrust } from '@/api/secrets/secret-records'
import type { SecretImport } from '@/foundation/records/chat-records'
import type { Chat } from '../chats/record'
import { ApiError } from '../core/api-error'
import type { ServerCore } from '../core/server-core'
import type { SavedSecret, SecretVault } from './secret-vault'

export const digestOf = (text: string) => createHash('sha256').update(text).digest('hex')

/**
 * Whether the user has settled that this chat's files become secrets without a question. What they
 * have saved themselves goes only when they say so: nothing would bring it back.
 */
export function mayImport(vault: SecretVault, chat: Chat, name: string): boolean {
  const { importAutoApprove, trustedChats, secrets } = vault.recordOf(chat.accountId).value
  const replaced = secrets.find((secret) => secret.name === name)
  if (replaced && replaced.origin?.via !== 'import') return false
  return importAutoApprove || trustedChats.includes(chat.id)
}

/** Whether the user has settled that for any chat: one switch shows it, and takes it all back. */
export function mayImportSomewhere(
  { chats }: ServerCore,
  vault: SecretVault,
  accountId: string,
): boolean {
  const { importAutoApprove, trustedChats } = vault.recordOf(accountId).value
  return importAutoApprove || chats.all(accountId).some(({ id }) => trustedChats.includes(id))
}

export function rememberTrust(vault: SecretVault, chat: Chat, trust: SecretImportTrust): void {
  const { value, save } = vault.recordOf(chat.accountId)
  if (trust === 'always') value.importAutoApprove = true
  if (trust === 'session' && !value.trustedChats.includes(chat.id)) value.trustedChats.push(chat.id)
  save()
}

/** Saves the content of a file as a secret; the file then goes, unless it is to stay. */
export function importSecretFile(
  { workspace }: ServerCore,
  vault: SecretVault,
  chat: Chat,
  { path, digest, deleteAfter, ...about }: SecretImport,
): SavedSecret & { deletedSource: boolean } {
  const file = workspace.find(chat, path)
  const text = workspace.read(chat, path)
  if (!file || text === undefined || digestOf(text) !== digest) {
    throw new ApiError(409, 'The file has changed since', SECRET_ERROR_CODES.IMPORT_CHANGED)
  }
  const origin = {
    via: 'import',
    at: new Date().toISOString(),
    importDisk: 'workspace' as const,
    importPath: path,
  }
  const saved = vault.put(chat.accountId, { ...about, value: text.trim() }, origin)
  if (deleteAfter) workspace.remove(chat, file)
  return { ...saved, deletedSource: deleteAfter }
}
