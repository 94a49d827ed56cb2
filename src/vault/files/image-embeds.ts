import { EMBED } from '@/foundation/markdown/wikilink-text'
import { decoded } from '@/foundation/values/decoded'
import { isExternal, MARKDOWN_LINK, toLinkAddress, toWikilinkTarget } from './note-links'
import { hasVaultImageExtension } from './vault-file-kind'
import { vaultBasename } from './vault-paths'

/**
 * Writes embeds anew: each from the name of its file, what stands before and behind that, and the way
 * another name has to be written there. Null leaves it as it is.
 */
function replaceEmbeds(
  text: string,
  replace: (src: string, start: string, end: string, write: typeof toLinkAddress) => string | null,
): string {
  return text
    .replace(MARKDOWN_LINK, (link, start, src, end) =>
      link.startsWith('!') ? (replace(src, start, end, toLinkAddress) ?? link) : link,
    )
    .replace(EMBED, (embed, written) => {
      const [src] = written.split(/\\?\|/)
      return replace(src, '![[', embed.slice(`![[${src}`.length), toWikilinkTarget) ?? embed
    })
}

/** The pictures of the vault that a text shows, as they are named there. */
export function embeddedPictures(text: string): string[] {
  const names: string[] = []
  replaceEmbeds(text, (src) => {
    names.push(decoded(src.trim()))
    return null
  })
  return names.filter((name) => hasVaultImageExtension(name) && !isExternal(name))
}

/** The file that an embed shows, where somebody knows it. */
type ShownFile = (src: string) => string | undefined

/** An embed means the attachment when it names it, in whatever folder, and shows no other file. */
function means(src: string, attachment: string, shownFile?: ShownFile): boolean {
  if (isExternal(src.trim())) return false
  const shown = shownFile?.(src.trim())
  if (shown !== undefined) return shown === attachment
  const name = vaultBasename(decoded(src.trim()))
  return name.toLowerCase() === vaultBasename(attachment).toLowerCase()
}

/** At most one blank line stays where an embed stood. */
export function removeImageEmbeds(text: string, attachment: string, shownFile?: ShownFile): string {
  const GONE = '\0'
  return replaceEmbeds(text, (src) => (means(src, attachment, shownFile) ? GONE : null)).replace(
    /(?<![\r\n])[\r\n]*(?:\0[\r\n]*)+/g,
    (gap) => (gap.match(/\r\n?|\n/g) ?? []).slice(0, 2).join(''),
  )
}

/** Embeds keep the folder that they name: only the name of the file changes. */
export function rewriteImageEmbedsAfterRename(
  text: string,
  oldPath: string,
  newPath: string,
  shownFile?: ShownFile,
): string {
  const newName = vaultBasename(newPath)
  if (!vaultBasename(oldPath) || vaultBasename(oldPath) === newName) return text
  return replaceEmbeds(text, (src, start, end, write) =>
    means(src, oldPath, shownFile)
      ? start + write(decoded(src.trim()).replace(/[^/]*$/, () => newName)) + end
      : null,
  )
}

/**
 * Writes the names of embedded pictures without signs that could begin a link or a formula, and the
 * words that stand for them too: they mean the same, and nobody can read them otherwise.
 */
export const settleImageNames = (text: string): string =>
  replaceEmbeds(text, (src, start, end) =>
    hasVaultImageExtension(src)
      ? start.replaceAll('$', '&#36;') + src.replace(/[[\]$]/g, encodeURIComponent) + end
      : null,
  )
