type FileKind =
  | 'text'
  | 'image'
  | 'video'
  | 'audio'
  | 'pdf'
  | 'markdown'
  | 'html'
  | 'presentation'
  | 'binary'
  | 'unknown'

/** Extensions, or whole file names, that are read as plain text. None of them has a MIME type below. */
const TEXT_FILE_EXTENSIONS = new Set(
  `txt json jsonl ndjson csv tsv yaml yml toml xml css scss less js mjs cjs ts tsx jsx py rs go java
  kt swift c cc cpp h hpp cs sh bash zsh fish ps1 log ini cfg conf env sql r rb php pl lua vue svelte
  tex bib rst adoc diff patch gitignore dockerfile makefile`.split(/\s+/),
)

const MIME_TYPES_BY_EXTENSION = new Map([
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['webp', 'image/webp'],
  ['bmp', 'image/bmp'],
  ['ico', 'image/x-icon'],
  ['svg', 'image/svg+xml'],
  ['avif', 'image/avif'],
  ['heic', 'image/heic'],
  ['heif', 'image/heif'],
  ['tif', 'image/tiff'],
  ['tiff', 'image/tiff'],
  ['psd', 'image/vnd.adobe.photoshop'],
  ['mp4', 'video/mp4'],
  ['m4v', 'video/x-m4v'],
  ['mov', 'video/quicktime'],
  ['webm', 'video/webm'],
  ['mkv', 'video/x-matroska'],
  ['avi', 'video/x-msvideo'],
  ['ogv', 'video/ogg'],
  ['mp3', 'audio/mpeg'],
  ['wav', 'audio/wav'],
  ['m4a', 'audio/mp4'],
  ['aac', 'audio/aac'],
  ['flac', 'audio/flac'],
  ['ogg', 'audio/ogg'],
  ['oga', 'audio/ogg'],
  ['opus', 'audio/opus'],
  ['pdf', 'application/pdf'],
  ['md', 'text/markdown'],
  ['markdown', 'text/markdown'],
  ['html', 'text/html'],
  ['htm', 'text/html'],
  ['ppt', 'application/vnd.ms-powerpoint'],
  ['pptx', 'application/vnd.openxmlformats-officedocument.presentationml.presentation'],
  ['doc', 'application/msword'],
  ['docx', 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'],
  ['xls', 'application/vnd.ms-excel'],
  ['xlsx', 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'],
  ['key', 'application/vnd.apple.keynote'],
  ['pages', 'application/vnd.apple.pages'],
  ['numbers', 'application/vnd.apple.numbers'],
  ['zip', 'application/zip'],
  ['gz', 'application/gzip'],
  ['tgz', 'application/gzip'],
  ['tar', 'application/x-tar'],
  ['bz2', 'application/x-bzip2'],
  ['xz', 'application/x-xz'],
  ['7z', 'application/x-7z-compressed'],
  ['rar', 'application/vnd.rar'],
  ['dmg', 'application/x-apple-diskimage'],
  ['iso', 'application/x-iso9660-image'],
  ['exe', 'application/vnd.microsoft.portable-executable'],
  ['dll', 'application/vnd.microsoft.portable-executable'],
  ['wasm', 'application/wasm'],
  ['class', 'application/java-vm'],
  ['jar', 'application/java-archive'],
  ['apk', 'application/vnd.android.package-archive'],
  ['sqlite', 'application/vnd.sqlite3'],
  ['parquet', 'application/vnd.apache.parquet'],
  ['h5', 'application/x-hdf5'],
  ['ttf', 'font/ttf'],
  ['otf', 'font/otf'],
  ['woff', 'font/woff'],
  ['woff2', 'font/woff2'],
  ...'so dylib bin ipa db feather pkl pickle npy npz sketch fig'
    .split(' ')
    .map((extension) => [extension, 'application/octet-stream'] as const),
])

/** Images that no web view draws. */
const UNDRAWABLE_IMAGES = new Set(['psd', 'tif', 'tiff', 'heic', 'heif'])

/** A name without a dot is its own extension: "Makefile" gives "makefile", "notes." nothing. */
function fileExtensionOf(path: string): string {
  const name = path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1)
  return name.slice(name.lastIndexOf('.') + 1).toLowerCase()
}

export function mimeTypeForPath(path: string): string | undefined {
  return MIME_TYPES_BY_EXTENSION.get(fileExtensionOf(path))
}

export function fileKindForPath(path: string): FileKind {
  const extension = fileExtensionOf(path)
  if (TEXT_FILE_EXTENSIONS.has(extension)) return 'text'
  const type = MIME_TYPES_BY_EXTENSION.get(extension)
  if (!type) return 'unknown'
  if (type.startsWith('image/')) return UNDRAWABLE_IMAGES.has(extension) ? 'binary' : 'image'
  if (type.startsWith('video/')) return 'video'
  if (type.startsWith('audio/')) return 'audio'
  if (type === 'application/pdf') return 'pdf'
  if (type === 'text/markdown') return 'markdown'
  if (type === 'text/html') return 'html'
  return extension === 'ppt' || extension === 'pptx' ? 'presentation' : 'binary'
}

const SAMPLE_LENGTH = 8192
const REPLACEMENT_CHARACTER = 0xfffd

/** Line breaks, tabs and the like (7 to 13) and the escape of terminal colours (27) occur in texts. */
function isUnusualInText(code: number): boolean {
  return code === REPLACEMENT_CHARACTER || code < 7 || (code > 13 && code < 32 && code !== 27)
}

/** Whether a file that was decoded as text looks like binary data instead. */
export function looksBinaryText(text: string): boolean {
  const length = Math.min(text.length, SAMPLE_LENGTH)
  let unusual = 0
  for (let i = 0; i < length; i++) {
    const code = text.charCodeAt(i)
    if (code === 0) return true
    if (isUnusualInText(code)) unusual++
  }
  return unusual * 10 > length
}
