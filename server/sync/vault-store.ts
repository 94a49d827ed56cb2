import type { StateFolder } from '../core/state/state-folder'
import type { ContentStore } from './vault'
import { type StoredContent, VaultRecord, type VaultRow } from './vault-record'

/** Where the notes of one account are kept. */
export function openVaultStore(
  state: StateFolder,
  accountId: string,
): { record: VaultRecord; contents: ContentStore } {
  const record = new VaultRecord(state.rows, `${accountId}/notes`, state.run)
  adoptEarlierRecord(state, accountId, record)
  const fileOf = (versionId: string) => `${accountId}/vault-contents/${versionId}`
  return {
    record,
    contents: {
      read: (versionId) => state.readFile(fileOf(versionId)),
      write: (versionId, content) => state.writeFile(fileOf(versionId), content),
      remove: (versionId) => state.remove(fileOf(versionId)),
    },
  }
}

interface EarlierRecord {
  rows: Record<string, VaultRow>
  contents: Record<string, StoredContent>
}

/** Earlier servers kept all notes of an account in one record, and wrote it whole for each change. */
function adoptEarlierRecord(state: StateFolder, accountId: string, record: VaultRecord): void {
  const name = `${accountId}/vault`
  const earlier = state.find<EarlierRecord>(name)?.value
  if (!earlier) return
  record.atomically(() => {
    for (const [versionId, content] of Object.entries(earlier.contents)) {
      record.contents.put(versionId, content)
    }
    const rows = Object.values(earlier.rows).sort((a, b) => a.syncSeq - b.syncSeq)
    for (const row of rows) record.placeRow(row)
  })
  state.removeRecord(name)
}
