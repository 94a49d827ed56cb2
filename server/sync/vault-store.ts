import type { StateFolder } from '../core/state-folder'
import type { ContentStore } from './vault'
import { newVaultRecord, type VaultRecord } from './vault-record'

/** Where the notes of one account are kept. */
export function openVaultStore(
  state: StateFolder,
  accountId: string,
): { record: VaultRecord; contents: ContentStore; save: () => void } {
  const { value, save } = state.record(`${accountId}/vault`, newVaultRecord)
  const fileOf = (versionId: string) => `${accountId}/vault-contents/${versionId}`
  return {
    record: value,
    contents: {
      read: (versionId) => state.readFile(fileOf(versionId)),
      write: (versionId, content) => state.writeFile(fileOf(versionId), content),
    },
    save,
  }
}
