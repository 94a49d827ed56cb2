import type { FileMark } from '@/foundation/widgets/icons'
import { deliveryFileExtension, deliveryMediaKind } from '@/vault/workspace/delivered-files'
import type { PackFile } from './loading'

type PackFileKind = 'image' | 'video' | 'audio' | 'markdown' | 'html' | 'pdf' | 'text' | 'other'

const IMAGES = ['png', 'jpg', 'jpeg', 'gif', 'webp', 'svg', 'bmp', 'avif']
const TEXTS = 'txt csv tsv json yaml yml xml log srt vtt py js ts css'.split(' ')

/** How a pack shows a file. */
export function packFileKind({ path, mimeType }: PackFile): PackFileKind {
  const type = mimeType.toLowerCase()
  const extension = deliveryFileExtension(path)
  if (type.startsWith('image/') || IMAGES.includes(extension)) return 'image'
  const media = deliveryMediaKind(path, type)
  if (media) return media
  if (extension === 'md' || extension === 'markdown') return 'markdown'
  if (extension === 'htm' || extension === 'html') return 'html'
  if (extension === 'pdf' || type === 'application/pdf') return 'pdf'
  return type.startsWith('text/') || TEXTS.includes(extension) ? 'text' : 'other'
}

/** The icon that stands for a file. */
export function packItemKind(file: PackFile): FileMark {
  const kind = packFileKind(file)
  if (kind === 'markdown') return 'note'
  return kind === 'html' ? 'text' : kind
}
