import { fileKindForPath, looksBinaryText, mimeTypeForPath } from '@/foundation/values/file-kinds'
import { isUtf8 } from './note-texts'
import { openStoredFile } from './open-outside'
import type { Vault } from './vault'

const UNKNOWN_TYPE = 'application/octet-stream'

interface VaultNote {
  path: string
  content: string
  /** Bytes. */
  size: number
  /** When it was read. */
  modifiedAt: string
  wikilinks: []
  /** Otherwise its words would be lost if the content was written back. */
  isUtf8: boolean
}

interface FileDisplayContent {
  path: string
  /** Empty when the file is not shown as text. */
  content: string
  size: number
  truncated: false
  binary?: true
  mimeType?: string
}

export interface VaultReadingMembers {
  vaultRead(path: string): Promise<VaultNote>
  readFileForDisplay(path: string): Promise<FileDisplayContent>
  /** Fails when there is no such file. */
  vaultGetMediaUrl(path: string): Promise<string>
  vaultReadImage(path: string): Promise<{ path: string; dataUrl: string; size: number }>
  /** Hands the file to the system's app for it, or to the browser as a download. */
  vaultOpenPath(path: string): Promise<''>
}

export function vaultReadingMembers({ files: vaultFS }: Vault): VaultReadingMembers {
  /** A phone names a URL for any path, so that whoever tries several places must be told here. */
  async function locateMedia(path: string): Promise<{ url: string; size: number }> {
    const { isDirectory, size } = await vaultFS.stat(path)
    if (isDirectory) throw new Error(`This is a folder: ${path}`)
    return { url: await vaultFS.getMediaUrl(path), size }
  }

  async function describeBinary(path: string, mimeType: string): Promise<FileDisplayContent> {
    const { size } = await vaultFS.stat(path)
    return { path, content: '', size, truncated: false, binary: true, mimeType }
  }

  return {
    async vaultRead(path) {
      const content = await vaultFS.readFileText(path)
      const modifiedAt = new Date().toISOString()
      return {
        path,
        content,
        // Takes a while for a long note, and hardly anybody asks.
        get size() {
          return utf8Length(content)
        },
        modifiedAt,
        wikilinks: [],
        isUtf8: await isUtf8(vaultFS, { path, text: content }),
      }
    },

    async readFileForDisplay(path) {
      if (!isTextFile(path)) return describeBinary(path, mimeTypeForPath(path) ?? UNKNOWN_TYPE)
      const content = await vaultFS.readFileText(path)
      if (fileKindForPath(path) === 'unknown' && looksBinaryText(content)) {
        return describeBinary(path, UNKNOWN_TYPE)
      }
      return { path, content, size: utf8Length(content), truncated: false }
    },

    vaultGetMediaUrl: async (path) => (await locateMedia(path)).url,

    async vaultReadImage(path) {
      const { url, size } = await locateMedia(path)
      return { path, dataUrl: url, size }
    },

    async vaultOpenPath(path) {
      const mimeType = mimeTypeForPath(path) ?? UNKNOWN_TYPE
      await openStoredFile(vaultFS, path, mimeType)
      return ''
    },
  }
}

/** Whether its name lets a file be read as text; one of an unknown kind may still prove binary. */
export function isTextFile(path: string): boolean {
  return ['text', 'markdown', 'html', 'unknown'].includes(fileKindForPath(path))
}

const utf8Length = (text: string) => new TextEncoder().encode(text).length
