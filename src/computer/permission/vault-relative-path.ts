const VAULT_FOLDER = '/Vault'

/** The path below the notes' folder, empty for the folder itself; null for a path elsewhere. */
export function vaultRelativePath(path: string): string | null {
  if (['', '.', '/'].includes(path.trim())) return ''
  const normalised = path.replaceAll('\\', '/').replace(/\/+$/, '')
  const start = normalised.lastIndexOf(VAULT_FOLDER)
  if (start >= 0) {
    const rest = normalised.slice(start + VAULT_FOLDER.length)
    if (rest === '' || rest.startsWith('/')) return rest.replace(/^\/+/, '')
  }
  const isRelative = !path.includes(':') && !/^(?:\/|\\\\)/.test(path)
  return isRelative ? path.replace(/^\/+|\/+$/g, '') : null
}
