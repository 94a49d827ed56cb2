import { replaceOutsideCode } from '@/foundation/markdown/outside-code'
import { toMarkdown } from '@/foundation/markdown/to-markdown'
import { headingLinksToMarkdown } from '@/foundation/markdown/wikilink-text'
import { hasVaultImageExtension } from '@/vault/files/vault-file-kind'

const PICTURE = /(!\[[^\]\n]*\])\(([^()<>\n"]+)\)/g

/** Names of files have blanks, at which the address of a picture would end. */
const keepBlanksInPictures = (text: string) =>
  replaceOutsideCode(text, PICTURE, ([written, start = '', address = '']) => {
    const name = address.trim()
    if (!name.includes(' ') || !hasVaultImageExtension(name)) return written
    return `${start}(${name.replaceAll(' ', '%20')})`
  })

/** What a note has of its own, as markdown that any renderer reads. */
export const noteToMarkdown = (text: string): string =>
  toMarkdown(keepBlanksInPictures(headingLinksToMarkdown(text)))
