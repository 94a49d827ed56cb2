import type { MobileClient } from '@/client/mobile-client'
import { fileKindForPath, looksBinaryText, mimeTypeForPath } from '@/foundation/values/file-kinds'
import { IS_NATIVE } from '@/platform/platform-name'
import { isHtmlFile, isImagePath, isSvgFile } from '@/talk/files/file-types'
import { withoutByteOrderMark } from '@/vault/text/file-text'

/** The file that covers the chat, if one does. */
export interface ArtifactPreviewState {
  path: string
  /** Empty for media and other files that are no text. */
  content: string
  isVault: boolean
  mediaKind?: 'video' | 'audio'
  mimeType?: string
  /** Where to load it from, instead of the content. */
  previewUrl?: string
  /** The app can't show it. */
  binary?: boolean
  /** A web page is still being prepared. */
  loading?: boolean
  /** The file could not be read. */
  failed?: boolean
}

/** The web page that covers the chat. */
export interface LinkViewerState {
  url: string
  fullscreen: boolean
}

const UNKNOWN_BINARY = 'application/octet-stream'

interface FileSource {
  readText: () => Promise<string>
  getUrl: () => Promise<string>
  /** Whether the URL of a web page tells where the files beside it lie. */
  hasNeighbours: boolean
}

export function vaultSource(client: MobileClient, path: string): FileSource {
  return {
    readText: async () => (await client.vaultRead(path)).content,
    getUrl: () => client.vaultGetMediaUrl(path),
    hasNeighbours: false,
  }
}

export function workspaceSource(client: MobileClient, sessionId: string, path: string): FileSource {
  return {
    readText: () => client.readSessionWorkspace(sessionId, path),
    getUrl: () => client.getSessionWorkspaceFileUrl(sessionId, path),
    hasNeighbours: IS_NATIVE,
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

  const text =
    mediaKind || isPicture || isKnownBinary ? '' : withoutByteOrderMark(await source.readText())
  const binary = isKnownBinary || (kind === 'unknown' && looksBinaryText(text))
  const isPage = isHtmlFile(path) || isSvgFile(path, text)
  const hasUrl = mediaKind || isPicture || (isPage && source.hasNeighbours)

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
