import type { VaultListingMembers } from '@/client/notes/vault-listing'
import { hasSameFields } from '@/foundation/values/same-fields'
import { BUILTIN_VAULT_ROOTS } from '@/vault/files/builtin-vault-folders'

export type VaultListEntry = Awaited<ReturnType<VaultListingMembers['vaultList']>>[number]

const builtinFolder = (name: string): VaultListEntry => ({
  path: name,
  name,
  isDirectory: true,
  size: 0,
  modifiedAt: '',
  remoteMissing: false,
})

/** Folders first. The root shows the built-in folders even before anything is in them. */
export function arrangeEntries(
  entries: readonly VaultListEntry[],
  folder: string,
  locale: string,
): VaultListEntry[] {
  const { compare } = new Intl.Collator(locale, { numeric: true })
  const byName = (a: VaultListEntry, b: VaultListEntry) => compare(a.name, b.name)
  const folders = entries.filter((entry) => entry.isDirectory)
  const missing = BUILTIN_VAULT_ROOTS.filter((root) => !folders.some(({ path }) => path === root))
  const files = entries.filter((entry) => !entry.isDirectory)
  return [
    ...(folder ? folders : [...missing.map(builtinFolder), ...folders]).sort(byName),
    ...files.sort(byName),
  ]
}

/** The rows on screen stay as they are when a folder is read again and nothing has changed. */
export function keepSameEntries(
  before: readonly VaultListEntry[],
  now: readonly VaultListEntry[],
): readonly VaultListEntry[] {
  const known = new Map(before.map((entry) => [entry.path, entry]))
  const kept = now.map((entry) => {
    const old = known.get(entry.path)
    return old && hasSameFields(old, entry) ? old : entry
  })
  const isSame = kept.length === before.length && kept.every((entry, n) => entry === before[n])
  return isSame ? before : kept
}
