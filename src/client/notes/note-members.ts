import type { Vault } from './vault'
import { vaultEditingMembers } from './vault-editing'
import { vaultListingMembers } from './vault-listing'
import { vaultMoveMembers } from './vault-move'
import { vaultReadingMembers } from './vault-reading'
import { vaultRenameMembers } from './vault-rename'
import { vaultSearchMembers } from './vault-search'
import { vaultSyncMembers } from './vault-sync'
import { vaultWritingMembers } from './vault-writing'

export type NoteMembers = ReturnType<typeof noteMembers>

/** What the screens may do with the notes of the signed-in account. */
export function noteMembers(vault: Vault) {
  const listing = vaultListingMembers(vault)
  return {
    ...listing,
    ...vaultReadingMembers(vault),
    ...vaultWritingMembers(vault),
    ...vaultEditingMembers(vault),
    ...vaultRenameMembers(vault),
    ...vaultMoveMembers(vault),
    ...vaultSearchMembers(vault, listing),
    ...vaultSyncMembers(vault),
    /** For hosts that follow the sync itself. The screens have the members above. */
    syncManager: vault.sync,
  }
}
