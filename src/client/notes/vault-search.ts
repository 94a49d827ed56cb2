import { decoded } from '@/foundation/values/decoded'
import { embeddedPictures } from '@/vault/files/image-embeds'
import { asPhonesSee, vaultBasename } from '@/vault/files/vault-paths'
import { listNotes, readTexts } from './note-texts'
import type { Vault } from './vault'
import type { VaultListingMembers } from './vault-listing'
import { isTextFile } from './vault-reading'

interface FoundLine {
  /** The first is 1. */
  line: number
  content: string
}

interface VaultSearchHit {
  path: string
  name: string
  matches: FoundLine[]
}

interface VaultBacklink extends FoundLine {
  path: string
}

export interface VaultSearchMembers {
  /** Looks for the text in every line without regard to case; `limit` counts files. */
  vaultSearch(query: string, folder?: string, limit?: number): Promise<VaultSearchHit[]>
  vaultBacklinks(path: string): Promise<VaultBacklink[]>
  vaultImageBacklinks(imagePath: string): Promise<VaultBacklink[]>
}

/** As many notes as a search finds, unless told otherwise. */
export const MOST_FOUND = 50

const LONGEST_BACKLINK = 200

export function vaultSearchMembers(
  { files: vaultFS }: Vault,
  { vaultList, vaultNoteIndex }: VaultListingMembers,
): VaultSearchMembers {
  /** The name may stand in a link, where some of its signs are encoded. */
  async function findNamed(
    name: string,
    paths: string[],
    isMeant: (text: string) => boolean = () => true,
  ): Promise<VaultBacklink[]> {
    const isNamed = (line: string) =>
      [line, inPlainLetters(line)].some((written) => asPhonesSee(written).includes(name))
    const found: VaultBacklink[] = []
    for await (const texts of readTexts(vaultFS, paths)) {
      for (const { path, text } of texts.filter((note) => isMeant(note.text))) {
        for (const { line, content } of linesWith(text, isNamed)) {
          found.push({ path, line, content: content.slice(0, LONGEST_BACKLINK) })
        }
      }
    }
    return found
  }

  return {
    async vaultSearch(query, folder, limit = MOST_FOUND) {
      const wanted = query.toLowerCase()
      const entries = await vaultList(folder)
      const paths = entries.filter((entry) => !entry.isDirectory).map((file) => file.path)
      const hits: VaultSearchHit[] = []
      for await (const texts of readTexts(vaultFS, paths.filter(isTextFile))) {
        for (const { path, text } of texts) {
          const matches = linesWith(text, (line) => line.includes(wanted))
          if (matches.length) hits.push({ path, name: vaultBasename(path), matches })
        }
        if (hits.length >= limit) break
      }
      return hits.slice(0, limit)
    },

    async vaultBacklinks(path) {
      const notes = (await vaultNoteIndex()).map((note) => note.path)
      return findNamed(`[[${asPhonesSee(path).replace(/\.md$/, '')}`, notes)
    },

    async vaultImageBacklinks(imagePath) {
      const name = asPhonesSee(vaultBasename(imagePath))
      const showsImage = (text: string) =>
        embeddedPictures(text).some((src) => asPhonesSee(vaultBasename(src)) === name)
      return findNamed(name, await listNotes(vaultFS), showsImage)
    },
  }
}

const inPlainLetters = (line: string) =>
  line.replace(/(?:%[\da-f]{2})+/g, (signs) => decoded(signs))

/** The lines whose lower case is wanted. */
export const linesWith = (text: string, isWanted: (line: string) => boolean): FoundLine[] =>
  text
    .split('\n')
    .flatMap((content, index) =>
      isWanted(content.toLowerCase()) ? [{ line: index + 1, content }] : [],
    )
