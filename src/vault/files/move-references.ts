import { hasVaultImageExtension } from './vault-file-kind'
import { vaultDirname } from './vault-paths'

/** Only what lies with a note can move along with it; a note at the root has everything with it. */
export function isEligibleMoveRef(noteFolder: string, reference: string): boolean {
  return !noteFolder || reference.startsWith(`${noteFolder}/`)
}

/** Pictures, and files in a folder below the note's, most likely belong to it alone. */
export function isDefaultCheckedMoveRef(noteFolder: string, reference: string): boolean {
  if (!isEligibleMoveRef(noteFolder, reference)) return false
  return vaultDirname(reference) !== noteFolder || hasVaultImageExtension(reference)
}
