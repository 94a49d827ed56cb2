/*
 * Picks the icon of a list entry: folders share one, files get the kind derived from their path.
 */
import { IconFile, IconFolder } from '@/foundation/widgets/icons'
import { vaultFileKind } from '@/vault/files/vault-file-kind'
import type { VaultListEntry } from './folder-entries'

export const EntryIcon = ({ entry }: { entry: Pick<VaultListEntry, 'path' | 'isDirectory'> }) =>
  entry.isDirectory ? (
    <IconFolder className="is-folder" />
  ) : (
    <IconFile kind={vaultFileKind(entry.path)} />
  )
