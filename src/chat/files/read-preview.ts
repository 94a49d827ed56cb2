import type { MobileClient } from '@/client/mobile-client'
import { fileKindForPath, looksBinaryText, mimeTypeForPath } from '@/foundation/values/file-kinds'
import { IS_NATIVE } from '@/platform/platform-name'
import { isHtmlFile, isImagePath, isSvgFile } from '@/talk/files/file-types'
import type { ArtifactPreviewState } from './preview-states'

const UNKNOWN_BINARY = 'application/octet-stream'

interface FileSource {
  readText: () => Promise<string>
  getUrl: () => Promise<string>
  /** Whether web pages are loaded by their URL, where the files beside them lie. */
  loadsPages: boolean
}

export function vaultSource(client: MobileClient, path: string): FileSource {
  return {
    readText: async () => (await client.vaultRead(path)).content,
    getUrl: () => client.vaultGetMediaUrl(path),
    loadsPages: false,
  }
}

export function workspaceSource(client: MobileClient, sessionId: string, path: string): FileSource {
  return {
    readText: () => client.readSessionWorkspace(sessionId, path),
    getUrl: () => client.getSessionWorkspaceFileUrl(sessionId, path),
    // In a browser the URL of a page tells nothing of its encoding.
    loadsPages: IS_NATIVE,
  }
}

/** What the preview shows of a file. */
export async function readPreview(
  path: string,
  isVault: boolean,
  source: FileSource,
): Promise<ArtifactPreviewState> {
  const kind = fileKindForPath(path)
  const mediaKind = kind === 'video' || kind === 'audio' ? kind : undefined
  const isPicture = isImagePath(path)
  const isKnownBinary = kind === 'pdf' || kind === 'binary'

  const text = mediaKind || isPicture || isKnownBinary ? '' : await source.readText()
  const binary = isKnownBinary || (kind === 'unknown' && looksBinaryText(text))
  const isPage = isHtmlFile(path) || isSvgFile(path, text)
  const hasUrl = mediaKind || isPicture || (isPage && source.loadsPages)

  return {
    path,
    isVault,
    content: binary ? '' : text,
    mediaKind,
    binary,
    mimeType: mimeTypeForPath(path) ?? (binary ? UNKNOWN_BINARY : undefined),
    previewUrl: hasUrl ? (await source.getUrl()) || undefined : undefined,
  }
}
