import { parseJson } from '@/foundation/values/json-values'
import { textFromAgent } from '@/vault/text/text-from-agent'
import { notePathParts } from '../program/program-manifest'
import { DATA_LIMITS, type DataFolder } from './data-folder'
import { type CallMethod, invalid, plainText, requireAsRead, textParam } from './program-call'

const MAX_FILE_CHARS = 2 * 1024 * 1024

function fileName(name: string): string {
  const parts = notePathParts(name)
  if (!parts?.length) throw invalid(`"${name}" is no name for a file`)
  return parts.join('/')
}

/** What is there may shrink, however much there is. */
function requireRoom(data: DataFolder, name: string, text: string): void {
  const files = data.list()
  const old = files.find((file) => file.name === name)
  if (!old && files.length >= DATA_LIMITS.files) throw invalid('There are too many files')
  const growth = Buffer.byteLength(text) - (old?.size ?? 0)
  const bytes = files.reduce((sum, { size }) => sum + size, growth)
  if (growth > 0 && bytes > DATA_LIMITS.bytes) throw invalid('There is no room for more data')
}

/** Names that end in .json hold values, all others text. */
function valueIn(name: string, text: string): unknown {
  if (!name.endsWith('.json')) return text
  const value = parseJson(text)
  if (value === undefined) throw invalid(`${name} is damaged: it holds no JSON`)
  return value
}

export const dataCalls: Record<string, CallMethod> = {
  'data.read'(call) {
    const name = fileName(textParam(call, 'name'))
    const text = call.data.read(name)
    return { value: text === undefined ? null : valueIn(name, text) }
  },
  'data.write'(call) {
    const name = fileName(textParam(call, 'name'))
    const { value = null } = call.params
    const written = name.endsWith('.json') ? JSON.stringify(value, null, 1) : plainText(value)
    if (written === undefined)
      throw invalid(`${name} holds text: end its name in .json for a value`)
    if (written.length > MAX_FILE_CHARS) throw invalid(`${name} would be too large`)
    const before = call.data.read(name)
    // The user can open it among the notes.
    const text = textFromAgent(name, written, { before })
    // A browser may send the same once more, where the answer got lost.
    if (text === before) return { value: null }
    if (before !== undefined) requireAsRead(call, name, () => valueIn(name, before))
    requireRoom(call.data, name, text)
    call.data.write(name, text)
    return { value: null }
  },
  'data.list': ({ data }) => ({ value: data.list().map(({ name }) => name) }),
  'data.delete': (call) => ({ value: call.data.remove(fileName(textParam(call, 'name'))) }),
}
