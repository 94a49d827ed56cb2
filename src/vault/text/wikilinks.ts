import { vaultBasename } from '../files/vault-paths'

interface WikilinkTarget {
  /** Empty for a link within the same note. */
  note: string
  heading?: string
  /** What is shown instead of the target. */
  display?: string
}

/** Opens what a wikilink names, in place of the current note or beside it. */
export type WikilinkOpenHandler = (target: string, options: { mode: 'replace' | 'new' }) => void

/** The pictures that the editor draws; other embeds are notes. */
const IMAGE_PREVIEW_EXTENSIONS = ['.png', '.jpg', '.jpeg', '.gif', '.webp']

export const isInlineImageSource = (source: string): boolean =>
  IMAGE_PREVIEW_EXTENSIONS.includes(source.slice(source.lastIndexOf('.')).toLowerCase())

/** Reads what stands between the brackets. */
export function parseWikilink(text: string): WikilinkTarget {
  const [link = '', display = ''] = text.split('|').map((piece) => piece.trim())
  const [note = '', heading = ''] = link.split('#').map((piece) => piece.trim())
  return { note, ...(heading && { heading }), ...(display && { display }) }
}

export function wikilinkTarget(text: string): string {
  const { note, heading } = parseWikilink(text)
  return heading ? `${note}#${heading}` : note
}

const withEnding = (note: string) => (/\.md$/i.test(note) ? note : `${note}.md`)

/** The note that a wikilink names; null when there is none, or several of its name. */
export function resolveWikilinkPath(paths: readonly string[], text: string): string | null {
  const note = parseWikilink(text).note.replaceAll('\\', '/').toLowerCase()
  if (!note) return null
  const file = withEnding(note)
  const exact = paths.find((path) => [file, note].includes(path.toLowerCase()))
  if (exact !== undefined) return exact

  const name = vaultBasename(file)
  const [found, ...others] = paths.filter(
    (path) => withEnding(vaultBasename(path).toLowerCase()) === name,
  )
  return found !== undefined && others.length === 0 ? found : null
}

/** Whether any note has the name, also when several do and the link can't tell which it means. */
export function wikilinkExists(paths: readonly string[], target: string): boolean {
  const name = (target.split('#')[0] ?? '').trim().toLowerCase()
  if (!name) return false
  const file = withEnding(name)
  return paths.some((path) => {
    const known = path.toLowerCase()
    return (
      [file, name].includes(known) || [vaultBasename(file), name].includes(vaultBasename(known))
    )
  })
}
