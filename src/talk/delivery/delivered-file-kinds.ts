import type { TurnArtifact } from '@/foundation/records/chat-records'
import type { FileMark } from '@/foundation/widgets/icons'
import {
  AUDIO_EXTENSIONS,
  deliveryFileExtension,
  VIDEO_EXTENSIONS,
} from '@/vault/workspace/delivered-files'

type PackFileKind = 'image' | 'video' | 'audio' | 'markdown' | 'html' | 'pdf' | 'text' | 'other'

interface FileKind {
  /** The beginning of its MIME type. */
  type?: string
  extensions: string[]
  /** The icon on the card of a delivered file. */
  card?: FileMark
  /** How a pack shows it. */
  pack?: PackFileKind
}

/** The first that fits counts, also where type and extension disagree; then only a card takes PDF first. */
const FILE_KINDS: FileKind[] = [
  { type: 'application/pdf', extensions: ['pdf'], card: 'pdf' },
  {
    type: 'image/',
    extensions: ['png', 'jpg', 'jpeg', 'gif', 'webp', 'svg', 'bmp'],
    card: 'image',
    pack: 'image',
  },
  { extensions: ['avif'], pack: 'image' },
  { type: 'video/', extensions: VIDEO_EXTENSIONS, card: 'video', pack: 'video' },
  { type: 'audio/', extensions: AUDIO_EXTENSIONS, card: 'audio', pack: 'audio' },
  { extensions: ['mkv'], card: 'video' },
  { extensions: ['md', 'markdown'], card: 'note', pack: 'markdown' },
  { extensions: ['htm', 'html'], card: 'text', pack: 'html' },
  { type: 'application/pdf', extensions: ['pdf'], pack: 'pdf' },
  {
    type: 'text/',
    extensions: 'txt csv tsv json yaml yml xml log py js ts'.split(' '),
    card: 'text',
    pack: 'text',
  },
  { extensions: ['srt', 'vtt', 'css'], pack: 'text' },
]

function fileKind<Place extends 'card' | 'pack'>(place: Place, path: string, mimeType: string) {
  const type = mimeType.toLowerCase()
  const extension = deliveryFileExtension(path)
  const fits = (kind: FileKind) =>
    (kind.type && type.startsWith(kind.type)) || kind.extensions.includes(extension)
  return FILE_KINDS.find((kind) => kind[place] && fits(kind))?.[place] ?? 'other'
}

/** The icon on the card of a delivered file. */
export const deliveryIconKind = (name: string, mimeType = ''): FileMark =>
  fileKind('card', name, mimeType)

type FileInPack = Pick<TurnArtifact, 'path' | 'mimeType'>

/** How a pack shows a file. */
export const packFileKind = ({ path, mimeType }: FileInPack): PackFileKind =>
  fileKind('pack', path, mimeType)

/** The icon that stands for a file in a pack. */
export function packItemKind(file: FileInPack): FileMark {
  const kind = packFileKind(file)
  if (kind === 'markdown') return 'note'
  return kind === 'html' ? 'text' : kind
}
