import { toMarkdown } from '@/foundation/markdown/markdown-text'
import { replaceOutsideCode } from '@/foundation/markdown/outside-code'
import { headingLinksToMarkdown } from '@/foundation/markdown/wikilink-text'
import { hasVaultImageExtension } from '@/vault/files/vault-file-kind'
import { parseFrontMatter } from '@/vault/text/front-matter'

const PICTURE = /(!\[[^\]\n]*\])\(([^()<>\n"]+)\)/g

/** Names of files have blanks, at which the address of a picture would end. */
const keepBlanksInPictures = (text: string) =>
  replaceOutsideCode(text, PICTURE, ([written, start = '', address = '']) => {
    const name = address.trim()
    if (!name.includes(' ') || !hasVaultImageExtension(name)) return written
    return `${start}(${name.replaceAll(' ', '%20')})`
  })

/** A note as markdown that any renderer reads, without the lines at its top that are for programs. */
export function noteToMarkdown(content: string): string {
  const { body, error } = parseFrontMatter(content)
  // What can't be read as such lines is text.
  return toMarkdown(keepBlanksInPictures(headingLinksToMarkdown(error ? content : body)))
}
