import { folderOf, isInside, nameOf, resolvePath } from './data-path'
import {
  type DataEntry,
  type DataFiles,
  isSameStamp,
  MissingPathError,
  readTextsSingly,
} from './files'
import { wholeFileReading } from './whole-file-reading'

interface File {
  mtimeMs: number
  bytes: Uint8Array<ArrayBuffer>
}

interface Folder {
  mtimeMs: number
  children: Map<string, Node>
}

type Node = File | Folder

/** A data directory that lasts as long as the object: for tests of everything that keeps files. */
export function createMemoryFiles(now: () => number = Date.now): DataFiles {
  const root: Folder = { mtimeMs: now(), children: new Map() }

  function lookUp(path: string): Node | undefined {
    let node: Node | undefined = root
    for (const name of path ? path.split('/') : []) {
      node = node && isFolder(node) ? node.children.get(name) : undefined
    }
    return node
  }

  function find(path: string): Node {
    const node = lookUp(path)
    if (!node) throw new MissingPathError(path)
    return node
  }

  function findFile(path: string): File {
    const node = find(path)
    if (isFolder(node)) throw new Error(`This is a folder: ${path}`)
    return node
  }

  function findFolder(path: string): Folder {
    const node = find(path)
    if (!isFolder(node)) throw new Error(`This is no folder: ${path}`)
    return node
  }

  function makeFolder(path: string): Folder {
    if (lookUp(path)) return findFolder(path)
    const folder: Folder = { mtimeMs: now(), children: new Map() }
    makeFolder(folderOf(path)).children.set(nameOf(path), folder)
    return folder
  }

  function put(path: string, node: Node): void {
    const replaced = lookUp(path)
    if (replaced && (isFolder(replaced) || isFolder(node))) {
      throw new Error(`Something is in the way: ${path}`)
    }
    const mtimeMs = Math.max(node.mtimeMs, replaced ? replaced.mtimeMs + 1 : 0)
    makeFolder(folderOf(path)).children.set(nameOf(path), { ...node, mtimeMs })
  }

  function remove(path: string): void {
    findFolder(folderOf(path)).children.delete(nameOf(path))
  }

  const reading = wholeFileReading(async (path) => findFile(resolvePath(path)).bytes.slice())

  return {
    async list(path) {
      return [...findFolder(resolvePath(path)).children]
        .map(([name, node]) => toEntry(name, node))
        .sort((a, b) => (a.name < b.name ? -1 : 1))
    },

    async stat(path) {
      const clean = resolvePath(path)
      return toEntry(nameOf(clean), find(clean))
    },

    ...reading,
    readTexts: readTextsSingly(reading.readText),

    async write(path, content) {
      const bytes =
        typeof content === 'string' ? new TextEncoder().encode(content) : content.slice()
      put(resolvePath(path), { mtimeMs: now(), bytes })
    },

    async writeOver(path, content, seen) {
      const clean = resolvePath(path)
      const known = lookUp(clean)
      if (!isSameStamp(known && toEntry('', known), seen)) return null
      put(clean, { mtimeMs: now(), bytes: content.slice() })
      return toEntry(nameOf(clean), find(clean))
    },

    async append(path, content) {
      const clean = resolvePath(path)
      const old = lookUp(clean) ? findFile(clean).bytes : new Uint8Array()
      const bytes = new Uint8Array(old.length + content.length)
      bytes.set(old)
      bytes.set(content, old.length)
      put(clean, { mtimeMs: now(), bytes })
    },

    async makeFolder(path) {
      makeFolder(resolvePath(path))
    },

    async removeFile(path) {
      const clean = resolvePath(path)
      findFile(clean)
      remove(clean)
    },

    async removeFolder(path, recursive) {
      const clean = resolvePath(path)
      if (findFolder(clean).children.size && !recursive) {
        throw new Error(`This folder is not empty: ${clean}`)
      }
      remove(clean)
    },

    async rename(from, to) {
      const [source, target] = [resolvePath(from), resolvePath(to)]
      const node = find(source)
      if (source === target) return
      if (isInside(target, source)) throw new Error(`A folder cannot go into itself: ${source}`)
      put(target, node)
      remove(source)
    },

    async copy(from, to) {
      put(resolvePath(to), copyOf(find(resolvePath(from)), now()))
    },
  }
}

function isFolder(node: Node): node is Folder {
  return 'children' in node
}

function copyOf(node: Node, mtimeMs: number): Node {
  if (!isFolder(node)) return { ...node, mtimeMs }
  const children = [...node.children].map(
    ([name, child]) => [name, copyOf(child, mtimeMs)] as const,
  )
  return { mtimeMs, children: new Map(children) }
}

function toEntry(name: string, node: Node): DataEntry {
  return {
    name,
    isDirectory: isFolder(node),
    size: isFolder(node) ? 0 : node.bytes.length,
    mtimeMs: node.mtimeMs,
  }
}
