import { replaceOutsideCode } from '@/foundation/markdown/outside-code'
import { splitMarkdown } from '@/foundation/markdown/pieces'
import { toMarkdown } from '@/foundation/markdown/to-markdown'
import { hasVaultImageExtension } from '../files/vault-file-kind'
import { withoutByteOrderMark } from './file-text'
import { parseFrontMatter } from './front-matter'
import { cutIntoSections } from './note-sections'

const PICTURE = /(!\[[^[\]\n]*\])\(([^()<>\n"]+)\)/g

/** Names of files have blanks, at which the address of a picture would end. */
const keepBlanksInPictures = (text: string) =>
  replaceOutsideCode(text, PICTURE, ([written, start = '', address = '']) => {
    const name = address.trim()
    if (!name.includes(' ') || !hasVaultImageExtension(name)) return written
    return `${start}(${name.replaceAll(' ', '%20')})`
  })

/** Without the lines at its top that are for programs. What can't be read as such is text. */
function bodyOf(content: string): string {
  if (!/^\uFEFF?\s*---/.test(content)) return withoutByteOrderMark(content)
  const { body, error } = parseFrontMatter(content)
  return error ? content : body
}

/** The parts of a note, each a few screens long. They are looked for as they are asked for. */
export const noteSections = (content: string): Generator<string, void> =>
  cutIntoSections(bodyOf(content))

/** A part of a note as markdown that any renderer reads, in pieces that are drawn one by one. */
export const piecesOfSection = (section: string): string[] =>
  splitMarkdown(toMarkdown(keepBlanksInPictures(section), true))
