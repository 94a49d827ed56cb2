import { PACK_INDEX_FILE } from '@/vault/workspace/delivery-resolution'
import { deliveryBaseName } from '@/vault/workspace/workspace-paths'
import { PACK_COMMENTS_FILE } from './files'

interface PackFile {
  path: string
}

export interface PackGroup<File extends PackFile = PackFile> {
  type: 'group'
  dir: string
  name: string
  title: string
  children: (PackGroup<File> | PackItem<File>)[]
  index?: File
  comments?: File
}

export interface PackItem<File extends PackFile = PackFile> {
  type: 'item'
  file: File
  name: string
  title: string
  /** The note with the same name beside a file that is none itself. */
  caption?: File
}

export interface PackFlatItem<File extends PackFile = PackFile> extends PackItem<File> {
  group: PackGroup<File>
  /** The titles of the groups below the pack down to its own. */
  trail: string[]
}

/** Numbers in names by their value, without regard to case and accents. */
const NAME_ORDER = new Intl.Collator('en', { numeric: true, sensitivity: 'base' })

/** The files below the pack's folder, by folder and in reading order. */
export function buildPackTree<File extends PackFile>(
  packDir: string,
  files: File[],
): PackGroup<File> {
  const name = deliveryBaseName(packDir)
  const root: PackGroup<File> = { type: 'group', dir: packDir, name, title: name, children: [] }
  const groups = new Map([[packDir, root]])
  const filesByDir = new Map<string, File[]>()

  const groupAt = (dir: string): PackGroup<File> => {
    const known = groups.get(dir)
    if (known) return known
    const dirName = deliveryBaseName(dir)
    const group: PackGroup<File> = {
      type: 'group',
      dir,
      name: dirName,
      title: withoutNumber(dirName),
      children: [],
    }
    groups.set(dir, group)
    groupAt(parentOf(dir)).children.push(group)
    return group
  }

  for (const file of files) {
    if (!isPackContent(packDir, file.path)) continue
    const dir = parentOf(file.path)
    groupAt(dir)
    const dirFiles = filesByDir.get(dir) ?? []
    dirFiles.push(file)
    filesByDir.set(dir, dirFiles)
  }
  for (const [dir, dirFiles] of filesByDir) fillGroup(groupAt(dir), dirFiles)
  for (const group of groups.values()) {
    group.children.sort((a, b) => NAME_ORDER.compare(a.name, b.name))
  }
  return root
}

function isPackContent(packDir: string, path: string): boolean {
  if (!path.startsWith(`${packDir}/`)) return false
  const segments = path.slice(packDir.length + 1).split('/')
  return segments.every((segment) => segment !== '' && !segment.startsWith('.'))
}

function fillGroup<File extends PackFile>(group: PackGroup<File>, files: File[]): void {
  const named = files.map((file) => ({
    file,
    name: deliveryBaseName(file.path),
    ...nameParts(file.path),
  }))
  const captioned = new Set(named.filter(({ isNote }) => !isNote).map(({ stem }) => stem))
  const captions = new Map<string, File>()

  const items = named.filter(({ file, name, stem, isNote }) => {
    if (name === PACK_INDEX_FILE) group.index = file
    if (name === PACK_COMMENTS_FILE) group.comments = file
    const isCaption = isNote && captioned.has(stem)
    if (isCaption) captions.set(stem, file)
    return !isCaption && !name.startsWith('_')
  })
  for (const { file, name, stem, isNote } of items) {
    const caption = isNote ? undefined : captions.get(stem)
    const title = withoutNumber(stem)
    group.children.push({ type: 'item', file, name, title, ...(caption && { caption }) })
  }
}

const parentOf = (path: string) => path.slice(0, path.lastIndexOf('/'))

function nameParts(path: string): { stem: string; isNote: boolean } {
  const name = deliveryBaseName(path)
  const dot = name.lastIndexOf('.')
  if (dot <= 0) return { stem: name, isNote: false }
  return { stem: name.slice(0, dot), isNote: name.slice(dot).toLowerCase() === '.md' }
}

/** Numbers only put names in order: "02-intro" is titled "intro". */
const withoutNumber = (name: string) => name.replace(/^\d+[-_.\s]+/, '') || name

/** Every file in reading order. */
export function flattenPackItems<File extends PackFile>(
  root: PackGroup<File>,
): PackFlatItem<File>[] {
  const walk = (group: PackGroup<File>, trail: string[]): PackFlatItem<File>[] =>
    group.children.flatMap((child) =>
      child.type === 'group' ? walk(child, [...trail, child.title]) : [{ ...child, group, trail }],
    )
  return walk(root, [])
}
