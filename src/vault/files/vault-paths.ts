/** Paths of notes are relative to the vault, with "/" between names and none at the ends. */

/** A path that leads out of the vault keeps its leading ".."; nothing in the vault has such a path. */
export function normalizeVaultPath(path: string): string {
  const segments: string[] = []
  for (const segment of path.replaceAll('\\', '/').split('/')) {
    if (segment === '' || segment === '.') continue
    if (segment === '..' && segments.length && segments.at(-1) !== '..') segments.pop()
    else segments.push(segment)
  }
  return segments.join('/')
}

export function vaultDirname(path: string): string {
  return normalizeVaultPath(path).split('/').slice(0, -1).join('/')
}

export function vaultBasename(path: string): string {
  const trimmed = path.replace(/\/+$/, '')
  return trimmed.slice(trimmed.lastIndexOf('/') + 1)
}

export function joinVaultPath(...parts: string[]): string {
  return normalizeVaultPath(parts.filter(Boolean).join('/'))
}

/** Whether the path is the place itself or lies in it. The empty place is the vault as a whole. */
export function isWithinVaultPath(path: string, place: string): boolean {
  return !place || path === place || path.startsWith(`${place}/`)
}

/** Where the path leads after a file or folder has moved; undefined when that left it alone. */
export function movedVaultPath(path: string, from: string, to: string): string | undefined {
  return isWithinVaultPath(path, from) ? to + path.slice(from.length) : undefined
}

/** The target as a link in a note of the folder writes it; never begins with "./". */
export function relativeVaultPath(fromFolder: string, target: string): string {
  const from = segmentsOf(fromFolder)
  const to = segmentsOf(target)
  let common = 0
  while (common < from.length && from[common] === to[common]) common++
  const up = from.slice(common).map(() => '..')
  return [...up, ...to.slice(common)].join('/') || vaultBasename(target)
}

function segmentsOf(path: string): string[] {
  return path.split('/').filter(Boolean)
}

/** Many phones take two paths for the same that differ only in letter case or in the form of an "é". */
export const asPhonesSee = (path: string): string => path.normalize().toLowerCase()

export const isSameOnPhones = (one: string, other: string): boolean =>
  asPhonesSee(one) === asPhonesSee(other)

/** The first free name of the form "Note copy.md", "Note copy 2.md". */
export function nextCopyName(existingPaths: Iterable<string>, path: string): string {
  const taken = new Set([...existingPaths].map((known) => asPhonesSee(normalizeVaultPath(known))))
  const suffix = path.endsWith('.md') ? '.md' : ''
  const stem = path.slice(0, path.length - suffix.length)
  let name = `${stem} copy${suffix}`
  for (let n = 2; taken.has(asPhonesSee(name)); n++) name = `${stem} copy ${n}${suffix}`
  return name
}

/** Notes and files without their extension; `keep` is for folders. */
export function vaultDisplayName(name: string, keep = false): string {
  const dot = name.lastIndexOf('.')
  return keep || dot <= 0 ? name : name.slice(0, dot)
}

/** What was typed as a name. One that begins with a dot would be hidden, from the sync as well. */
export const visibleVaultName = (typed: string): string =>
  typed.trim().replace(/(^|\/)[.\s]+/g, '$1')

/** Typing a name without an extension keeps the old one; a note stays a note. */
export function renamedEntryName(typed: string, oldPath: string, isFolder: boolean): string {
  const name = visibleVaultName(typed)
  if (!name || isFolder) return name
  if (oldPath.endsWith('.md')) return `${name.replace(/\.md$/i, '')}.md`
  // Digits behind the last dot are the end of a date.
  if (/\.(?!\d+$)[A-Za-z0-9]+$/.test(name)) return name
  const [ending = ''] = /\.(?!\d+$)[^.]+$/.exec(vaultBasename(oldPath)) ?? []
  return name + ending
}
