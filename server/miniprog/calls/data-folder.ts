import { parseJson } from '@/foundation/values/json-values'
import type { VaultFiles } from '../../sync/vault-files'
import { notePathParts } from '../program/program-manifest'
import { type CallMethod, invalid, textParam } from './program-call'

const MAX_FILE_CHARS = 2 * 1024 * 1024
const MAX_FILES = 500

/** Where a program keeps its data; tests give it one that is gone afterwards. */
export interface DataFolder {
  list(): string[]
  read(name: string): string | undefined
  write(name: string, text: string): void
  remove(name: string): boolean
}

export function dataFolderIn(files: VaultFiles, folder: string): DataFolder {
  return {
    list: () => files.list(folder).map(({ path }) => path.slice(folder.length + 1)),
    read: (name) => files.readText(`${folder}/${name}`),
    write: (name, text) => files.write(`${folder}/${name}`, text),
    remove: (name) => files.remove(`${folder}/${name}`) > 0,
  }
}

export function dataFolderInMemory(content: Iterable<readonly [string, string]> = []): DataFolder {
  const files = new Map(content)
  return {
    list: () => [...files.keys()].sort(),
    read: (name) => files.get(name),
    write: (name, text) => void files.set(name, text),
    remove: (name) => files.delete(name),
  }
}

function fileName(name: string): string {
  const parts = notePathParts(name)
  if (!parts?.length) throw invalid(`"${name}" is no name for a file`)
  return parts.join('/')
}

/** Names that end in .json hold values, all others text. */
export const dataCalls: Record<string, CallMethod> = {
  'data.read'(call) {
    const name = fileName(textParam(call, 'name'))
    const text = call.data.read(name)
    if (text === undefined) return { value: null }
    if (!name.endsWith('.json')) return { value: text }
    const value = parseJson(text)
    if (value === undefined) throw invalid(`${name} is damaged: it holds no JSON`)
    return { value }
  },
  'data.write'(call) {
    const name = fileName(textParam(call, 'name'))
    const { value = null } = call.params
    const text = name.endsWith('.json') ? JSON.stringify(value, null, 1) : String(value)
    if (text.length > MAX_FILE_CHARS) throw invalid(`${name} would be too large`)
    const isNew = call.data.read(name) === undefined
    if (isNew && call.data.list().length >= MAX_FILES) throw invalid('There are too many files')
    call.data.write(name, text)
    return { value: null }
  },
  'data.list': ({ data }) => ({ value: data.list() }),
  'data.delete': (call) => ({ value: call.data.remove(fileName(textParam(call, 'name'))) }),
}
