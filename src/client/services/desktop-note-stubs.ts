import type { VaultListingMembers } from '../notes/vault-listing'
import { gives, neverTells, nothing } from './stub'

const emptyList = gives((): never[] => [])

export type DesktopNoteStubMembers = ReturnType<typeof desktopNoteStubMembers>

/** What the desktop app does with notes beyond the phone's. */
export function desktopNoteStubMembers(client: Pick<VaultListingMembers, 'vaultNoteIndex'>) {
  return {
    vaultGraph: gives(() => ({ nodes: [], edges: [], builtAt: null })),
    vaultTagIndex: emptyList,
    vaultNotesByTag: emptyList,
    rebuildVaultMetadataCache: gives(async () => ({
      noteCount: (await client.vaultNoteIndex()).length,
      builtAt: new Date().toISOString(),
    })),
    getVaultMetadataCacheStatus: gives(() => ({
      state: 'absent',
      noteCount: null,
      builtAt: null,
      path: '',
    })),
    vaultScanTempFiles: emptyList,
    vaultCleanTempFiles: gives(() => ({ deleted: [], freedBytes: 0 })),
    vaultNextImageName: gives(() => 'img.png'),
    vaultCopyImage: nothing,
    vaultReveal: nothing,
    revealPath: nothing,
    onVaultMoveProgress: neverTells,
  }
}
