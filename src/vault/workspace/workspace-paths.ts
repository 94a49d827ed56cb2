/** The folder of a chat's files as its agent knows it. */
export const WORKSPACE_ROOT = '/workspace'
/** The server's own files, earlier revisions among them; never offered to the user. */
export const WORKSPACE_RESERVED_DIR = `${WORKSPACE_ROOT}/.orbel`

const MAX_PATH_LENGTH = 512

/** "/workspace" or "/workspace/…" without anything left to resolve; fails for any other path. */
export function normalizeWorkspacePath(path: string): string {
  const trimmed = path.trim()
  if (!trimmed) throw new Error('path is required')
  if (trimmed.length > MAX_PATH_LENGTH) {
    throw new Error(`path exceeds ${MAX_PATH_LENGTH} characters`)
  }
  if (trimmed.includes('\0')) throw new Error('path contains invalid characters')

  const segments: string[] = []
  const inside = trimmed.replaceAll('\\', '/').replace(/^\/?workspace(?=\/|$)/, '')
  for (const segment of inside.split('/')) {
    if (segment === '' || segment === '.') continue
    if (segment === '~' || segment.includes(':')) throw new Error('path contains invalid segment')
    if (segment !== '..') segments.push(segment)
    else if (!segments.pop()) throw new Error('path escapes workspace root')
  }
  return [WORKSPACE_ROOT, ...segments].join('/')
}

export function tryNormalizeWorkspacePath(path: string): string | null {
  try {
    return normalizeWorkspacePath(path)
  } catch {
    return null
  }
}

/** For normalised paths. */
export function isReservedWorkspacePath(path: string): boolean {
  return path === WORKSPACE_RESERVED_DIR || path.startsWith(`${WORKSPACE_RESERVED_DIR}/`)
}

export function deliveryBaseName(path: string): string {
  return path.slice(path.lastIndexOf('/') + 1)
}
