import { extractImageEmbeds } from '@/vault/files/image-embeds'
import { toLinkAddress } from '@/vault/files/note-links'
import { vaultBasename } from '@/vault/files/vault-paths'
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

const LONGEST_BACKLINK = 200

export function vaultSearchMembers(
  { files: vaultFS }: Vault,
  { vaultList, vaultNoteIndex }: VaultListingMembers,
): VaultSearchMembers {
  async function findLines(
    paths: string[],
    wanted: string[],
    isMeant: (text: string) => boolean = () => true,
  ): Promise<VaultBacklink[]> {
    const found: VaultBacklink[] = []
    for await (const texts of readTexts(vaultFS, paths)) {
      for (const { path, text } of texts.filter((note) => isMeant(note.text))) {
        for (const { line, content } of linesWith(text, ...wanted)) {
          found.push({ path, line, content: content.slice(0, LONGEST_BACKLINK) })
        }
      }
    }
    return found
  }

  return {
    async vaultSearch(query, folder, limit = 50) {
      const wanted = query.toLowerCase()
      const entries = await vaultList(folder)
      const paths = entries.filter((entry) => !entry.isDirectory).map((file) => file.path)
      const hits: VaultSearchHit[] = []
      for await (const texts of readTexts(vaultFS, paths.filter(isTextFile))) {
        for (const { path, text } of texts) {
          const matches = linesWith(text, wanted)
          if (matches.length) hits.push({ path, name: vaultBasename(path), matches })
        }
        if (hits.length >= limit) break
      }
      return hits.slice(0, limit)
    },

    async vaultBacklinks(path) {
      const notes = (await vaultNoteIndex()).map((note) => note.path)
      return findLines(notes, [`[[${path.toLowerCase().replace(/\.md$/, '')}`])
    },

    async vaultImageBacklinks(imagePath) {
      const name = vaultBasename(imagePath).toLowerCase()
      const showsImage = (text: string) =>
        extractImageEmbeds(text).some(({ src }) => vaultBasename(src).toLowerCase() === name)
      const inMarkdown = [toLinkAddress(name), encodeURI(name)].map((word) => word.toLowerCase())
      return findLines(await listNotes(vaultFS), [name, ...inMarkdown], showsImage)
    },
  }
}

function linesWith(text: string, ...wanted: string[]): FoundLine[] {
  return text.split('\n').flatMap((content, index) => {
    const line = content.toLowerCase()
    return wanted.some((word) => line.includes(word)) ? [{ line: index + 1, content }] : []
  })
}
