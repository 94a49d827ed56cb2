/** ".ogg" is a video, whose player plays sound alone as well. */
const EXTENSIONS_BY_KIND = {
  note: 'md',
  pdf: 'pdf',
  image: 'png jpg jpeg gif webp svg bmp ico',
  video: 'mp4 webm ogg mov m4v mkv',
  audio: 'mp3 wav m4a aac flac opus',
  text: 'txt json csv ts tsx js jsx py html css yaml yml xml log sh sql toml env gitignore',
}

type VaultFileKind = keyof typeof EXTENSIONS_BY_KIND | 'other'

const KINDS = new Map(
  Object.entries(EXTENSIONS_BY_KIND).flatMap(([kind, extensions]) =>
    extensions.split(' ').map((extension) => [extension, kind as VaultFileKind]),
  ),
)

export function vaultFileKind(path: string): VaultFileKind {
  const extension = /\.([^.]+)$/.exec(path)?.[1] ?? ''
  return KINDS.get(extension.toLowerCase()) ?? 'other'
}

export function hasVaultImageExtension(path: string): boolean {
  return vaultFileKind(path) === 'image'
}

/** What a note shows or plays where it is embedded. */
export const isMedia = (path: string): boolean =>
  ['image', 'video', 'audio'].includes(vaultFileKind(path))
