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
