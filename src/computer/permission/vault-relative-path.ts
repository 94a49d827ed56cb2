const VAULT_FOLDER = '/Vault'

/** The path below the notes' folder, empty for the folder itself; null for a path elsewhere. */
export function vaultRelativePath(path: string): string | null {
  if (['', '.', '/'].includes(path.trim())) return ''
  // It may lead through a folder of the user's own that is called Vault, too.
  const isRelative = !/^(?:[a-z]:)?[\\/]/i.test(path)
  if (isRelative) return path.replace(/\/+$/, '')

  const normalised = path.replaceAll('\\', '/').replace(/\/+$/, '')
  const start = normalised.lastIndexOf(VAULT_FOLDER)
  const rest = start < 0 ? null : normalised.slice(start + VAULT_FOLDER.length)
  return rest === '' || rest?.startsWith('/') ? rest.replace(/^\/+/, '') : null
}
