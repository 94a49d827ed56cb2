/** The one form in which a path is kept; nothing outside the data directory has one. */
export function cleanDataPath(path: string): string {
  const segments = path.split('/').filter((segment) => segment && segment !== '.')
  if (segments.includes('..')) throw new Error(`This path leaves its folder: ${path}`)
  return segments.join('/')
}

export function folderOf(path: string): string {
  return path.slice(0, Math.max(0, path.lastIndexOf('/')))
}

export function nameOf(path: string): string {
  return path.slice(path.lastIndexOf('/') + 1)
}

export function isInside(path: string, folder: string): boolean {
  return folder === '' || path.startsWith(`${folder}/`)
}
