import { decoded } from '@/foundation/values/decoded'
import { isExternal, MARKDOWN_LINK, toLinkAddress, toWikilinkTarget } from './note-links'
import { hasVaultImageExtension } from './vault-file-kind'
import { vaultBasename } from './vault-paths'

/** The part after the bar gives the picture a width or a name. In tables the bar is escaped. */
const WIKILINK_EMBED = /!\[\[([^[\]|]+?)((?:\\?\|[^[\]]*)?)\]\]/g

const isEmbed = (link: string) => link.startsWith('!')

interface ImageEmbed {
  /** The whole embed as written. */
  raw: string
  alt: string
  src: string
}

/** What shows pictures of the vault: the embeds written as markdown, then those as wikilinks. */
export function extractImageEmbeds(text: string): ImageEmbed[] {
  const markdown = [...text.matchAll(MARKDOWN_LINK)]
    .filter(([raw]) => isEmbed(raw))
    .map(([raw, , src = '']) => ({ raw, alt: raw.slice('!['.length, raw.indexOf(']')), src }))
  const wikilinks = [...text.matchAll(WIKILINK_EMBED)].map(([raw, src = '']) => ({
    raw,
    alt: src.trim(),
    src,
  }))
  return [...markdown, ...wikilinks]
    .map((embed) => ({ ...embed, src: decoded(embed.src.trim()) }))
    .filter(({ src }) => hasVaultImageExtension(src) && !isExternal(src))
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
  const gone = (embed: string, src: string) => (means(src, attachment, shownFile) ? GONE : embed)
  return text
    .replace(MARKDOWN_LINK, (link, _start, src) => (isEmbed(link) ? gone(link, src) : link))
    .replace(WIKILINK_EMBED, gone)
    .replace(/(?<![\r\n])[\r\n]*(?:\0[\r\n]*)+/g, (gap) =>
      (gap.match(/\r\n?|\n/g) ?? []).slice(0, 2).join(''),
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
  const renamed = (src: string, name: string) => src.trim().replace(/[^/]*$/, () => name)
  return text
    .replace(MARKDOWN_LINK, (link, start, src, end) =>
      isEmbed(link) && means(src, oldPath, shownFile)
        ? start + renamed(src, toLinkAddress(newName)) + end
        : link,
    )
    .replace(WIKILINK_EMBED, (embed, src, suffix) =>
      means(src, oldPath, shownFile)
        ? `![[${renamed(src, toWikilinkTarget(newName))}${suffix}]]`
        : embed,
    )
}

/**
 * Writes the names of embedded pictures without signs that could begin a link or a formula, and the
 * words that stand for them too: they mean the same, and nobody can read them otherwise.
 */
export function settleImageNames(text: string): string {
  const settled = (name: string) => name.replace(/[[\]$]/g, encodeURIComponent)
  return text
    .replace(MARKDOWN_LINK, (link, start, src, end) =>
      isEmbed(link) && hasVaultImageExtension(src)
        ? start.replaceAll('$', '&#36;') + settled(src) + end
        : link,
    )
    .replace(WIKILINK_EMBED, (embed, src, suffix) =>
      hasVaultImageExtension(src) ? `![[${settled(src)}${suffix}]]` : embed,
    )
}
