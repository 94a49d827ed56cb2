import { hasVaultImageExtension } from './vault-file-kind'
import { vaultBasename } from './vault-paths'

const MARKDOWN_EMBED = /!\[([^\]]*)\]\(([^)]+)\)/g
/** The part after the bar gives the picture a width or a name. */
const WIKILINK_EMBED = /!\[\[([^\]|]+)((?:\|[^\]]*)?)\]\]/g

interface ImageEmbed {
  /** The whole embed as written. */
  raw: string
  alt: string
  src: string
}

/** The embeds written as markdown, then those written as wikilinks. */
export function extractImageEmbeds(text: string): ImageEmbed[] {
  const markdown = [...text.matchAll(MARKDOWN_EMBED)].map(([raw, alt = '', src = '']) => ({
    raw,
    alt,
    src: src.trim(),
  }))
  const wikilinks = [...text.matchAll(WIKILINK_EMBED)]
    .filter(([, , suffix]) => !suffix)
    .map(([raw, src = '']) => ({ raw, alt: src.trim(), src: src.trim() }))
  return [...markdown, ...wikilinks].filter(({ src }) => hasVaultImageExtension(src))
}

/** An embed means the attachment when it names it, in whatever folder. */
function means(src: string, attachment: string): boolean {
  return vaultBasename(src.trim()).toLowerCase() === vaultBasename(attachment).toLowerCase()
}

/** At most one blank line stays where an embed stood. */
export function removeImageEmbeds(text: string, attachment: string): string {
  const GONE = '\0'
  return text
    .replace(MARKDOWN_EMBED, (embed, _alt, src) => (means(src, attachment) ? GONE : embed))
    .replace(WIKILINK_EMBED, (embed, src) => (means(src, attachment) ? GONE : embed))
    .replace(/\n*(?:\0\n*)+/g, (gap) => gap.replaceAll(GONE, '').slice(0, 2))
}

/** Embeds keep the folder that they name: only the name of the file changes. */
export function rewriteImageEmbedsAfterRename(
  text: string,
  oldPath: string,
  newPath: string,
): string {
  const newName = vaultBasename(newPath)
  if (!vaultBasename(oldPath) || vaultBasename(oldPath) === newName) return text
  const renamed = (src: string) => src.trim().replace(/[^/]*$/, () => newName)
  return text
    .replace(MARKDOWN_EMBED, (embed, alt, src) =>
      means(src, oldPath) ? `![${alt}](${renamed(src)})` : embed,
    )
    .replace(WIKILINK_EMBED, (embed, src, suffix) =>
      means(src, oldPath) ? `![[${renamed(src)}${suffix}]]` : embed,
    )
}
