import { deliveryBaseName } from './workspace-paths'

export const VIDEO_EXTENSIONS = ['mp4', 'm4v', 'webm', 'mov']
export const AUDIO_EXTENSIONS = ['mp3', 'wav', 'm4a', 'ogg', 'oga', 'flac']

/** In lower case; empty for names such as ".env" and "notes.". */
export function deliveryFileExtension(path: string): string {
  const name = deliveryBaseName(path)
  const dot = name.lastIndexOf('.')
  return dot > 0 ? name.slice(dot + 1).toLowerCase() : ''
}

export function deliveryMediaKind(path: string, mimeType = ''): 'video' | 'audio' | null {
  const type = mimeType.toLowerCase()
  const extension = deliveryFileExtension(path)
  if (type.startsWith('video/') || VIDEO_EXTENSIONS.includes(extension)) return 'video'
  if (type.startsWith('audio/') || AUDIO_EXTENSIONS.includes(extension)) return 'audio'
  return null
}
