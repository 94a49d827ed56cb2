import type { FileMark } from '@/foundation/widgets/icons'
import { deliveryFileExtension, deliveryMediaKind } from '@/vault/workspace/delivered-files'

const IMAGES = ['png', 'jpg', 'jpeg', 'gif', 'webp', 'svg', 'bmp']
const TEXTS = 'txt csv tsv json yaml yml xml htm html log py js ts'.split(' ')

export function deliveryIconKind(name: string, mimeType = ''): FileMark {
  const type = mimeType.toLowerCase()
  const extension = deliveryFileExtension(name)
  if (type === 'application/pdf' || extension === 'pdf') return 'pdf'
  if (type.startsWith('image/') || IMAGES.includes(extension)) return 'image'
  const media = deliveryMediaKind(name, mimeType)
  if (media) return media
  if (extension === 'mkv') return 'video'
  if (extension === 'md' || extension === 'markdown') return 'note'
  return type.startsWith('text/') || TEXTS.includes(extension) ? 'text' : 'other'
}
