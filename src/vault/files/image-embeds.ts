import { decoded } from '@/foundation/values/decoded'
import { isExternal, toLinkAddress } from './note-links'
import { hasVaultImageExtension } from './vault-file-kind'
import { vaultBasename } from './vault-paths'

/** Its source may be followed by a title: ![alt](cat.png "The cat"). */
const MARKDOWN_EMBED = /!\[([^\]]*)\]\(([^)]+)\)/g

function splitTitle(source: string): [src: string, title: string] {
  const title = source.search(/\s["']/)
  return title < 0 ? [source, ''] : [source.slice(0, title), source.slice(title)]
}

/** The part after the bar gives the picture a width or a name. */
const WIKILINK_EMBED = /!\[\[([^\]|]+)((?:\|[^\]]*)?)\]\]/g

interface ImageEmbed {
  /** The whole embed as written. */
  raw: string
  alt: string
  src: string
}

/** What shows pictures of the vault: the embeds written as markdown, then those as wikilinks. */
export function extractImageEmbeds(text: string): ImageEmbed[] {
  const markdown = [...text.matchAll(MARKDOWN_EMBED)].map(([raw, alt = '', src = '']) => ({
    raw,
    alt,
    src: decoded(splitTitle(src)[0].trim()),
  }))
  const wikilinks = [...text.matchAll(WIKILINK_EMBED)]
    .filter(([, , suffix]) => !suffix)
    .map(([raw, src = '']) => ({ raw, alt: src.trim(), src: src.trim() }))
  return [...markdown, ...wikilinks].filter(
    ({ src }) => hasVaultImageExtension(src) && !isExternal(src),
  )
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
    .replace(MARKDOWN_EMBED, (embed, _alt, source) => gone(embed, splitTitle(source)[0]))
    .replace(WIKILINK_EMBED, gone)
    .replace(/(?:\r?\n)*(?:\0(?:\r?\n)*)+/g, (gap) =>
      (gap.match(/\r?\n/g) ?? []).slice(0, 2).join(''),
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
    .replace(MARKDOWN_EMBED, (embed, alt, source) => {
      const [src, title] = splitTitle(source)
      if (!means(src, oldPath, shownFile)) return embed
      return `![${alt}](${renamed(src, toLinkAddress(newName))}${title})`
    })
    .replace(WIKILINK_EMBED, (embed, src, suffix) =>
      means(src, oldPath, shownFile) ? `![[${renamed(src, newName)}${suffix}]]` : embed,
    )
}
