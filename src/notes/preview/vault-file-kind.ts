export type VaultFileKind = 'note' | 'pdf' | 'image' | 'video' | 'audio' | 'text' | 'other'

/** The first kind that has the ending counts: ".ogg" is a video. */
const ENDINGS: [VaultFileKind, string][] = [
  ['note', 'md'],
  ['pdf', 'pdf'],
  ['image', 'png jpg jpeg gif webp svg bmp ico'],
  ['video', 'mp4 webm ogg mov m4v mkv'],
  ['audio', 'mp3 wav m4a aac flac opus'],
  ['text', 'txt json csv ts tsx js jsx py html css yaml yml xml log sh sql toml env gitignore'],
]

const KINDS = new Map(
  ENDINGS.toReversed().flatMap(([kind, endings]) =>
    endings.split(' ').map((ending) => [ending, kind] as const),
  ),
)

export function vaultFileKind(path: string): VaultFileKind {
  const dot = path.lastIndexOf('.')
  return (dot >= 0 && KINDS.get(path.slice(dot + 1).toLowerCase())) || 'other'
}
