import { randomUUID } from 'node:crypto'
import { asList } from '@/foundation/values/json-values'
import { textFromAgent } from '@/vault/text/text-from-agent'
import { ApiError } from '../../core/api-error'
import { nameConflictCopy } from '../../sync/sync-rules'
import { rightsOf } from '../program/agreements'
import { notePathParts } from '../program/program-manifest'
import type { Grant, Program } from '../program/program-store'
import { markOf } from './known-notes.mjs'
import {
  type CallMethod,
  denied,
  invalid,
  type ProgramCall,
  requireAsRead,
  textParam,
} from './program-call'

const isBelow = (path: string, folder: string) => path === folder || path.startsWith(`${folder}/`)

/** Whether the user has opened the folder, or one around it. */
export const isOpenTo = ({ record }: Program, path: string, access: Grant['access']): boolean =>
  record.grants.some(
    (grant) => isBelow(path, grant.pathPrefix) && (access === 'read' || grant.access === 'write'),
  )

/** Gives the path in its one written form, if the user lets the program use it. */
function allowedPath(call: ProgramCall, access: Grant['access']): string {
  const path = notePathParts(textParam(call, 'path'))?.join('/')
  if (!path) throw invalid('The path must lead to a note')
  const need = rightsOf(call).vault.find(
    (wanted) => isBelow(path, wanted.path) && (access === 'read' || wanted.access === 'write'),
  )
  if (!need) throw denied(`manifest.json doesn't ask to ${access} ${path}`)
  if (isOpenTo(call.program, path, access)) return path
  // For all that it wants there: a job that reads and then writes would ask twice.
  throw new ApiError(403, `The user has not opened ${need.path}/ yet`, 'GRANT_REQUIRED', {
    detail: { path: need.path, access: need.access },
  })
}

const KEPT_MARKS = 200

/** A text that the program doesn't know is somebody else's: it stays beside the note, in a copy. */
function writeNote({ program, params }: ProgramCall, path: string, text: string): void {
  const { files, record } = program
  const before = files.readText(path)
  const mark = before && markOf(before)
  const [stored, asked] = record.written?.[path] ?? []
  // `null` stands for what the program wrote there last.
  const accepted = mark === stored ? [mark, asked, null] : [mark]
  const isKnown = asList(params.known ?? [null]).some((known) => accepted.includes(known as string))
  files.atomically(() => {
    if (before && before !== text && !isKnown) {
      files.write(nameConflictCopy(path, randomUUID()), files.read(path) ?? before)
    }
    files.write(path, text)
  })
  const others = Object.entries(record.written ?? {}).filter(([other]) => other !== path)
  const marks = [markOf(text), markOf(String(params.text))]
  record.written = Object.fromEntries([...others, [path, marks]].slice(-KEPT_MARKS))
  program.save()
}

/** The user's own notes, in the folders that they have opened to the program. */
export const vaultCalls: Record<string, CallMethod> = {
  'vault.list'(call) {
    const folder = allowedPath(call, 'read')
    return { value: call.program.files.list(folder).map(({ path }) => path) }
  },
  'vault.read'(call) {
    const path = allowedPath(call, 'read')
    return { value: call.program.files.readText(path) ?? null }
  },
  'vault.write'(call) {
    const path = allowedPath(call, 'write')
    const { text } = call.params
    if (typeof text !== 'string') throw invalid('"text" is missing')
    if (!/[^/]\.[a-z0-9]+$/i.test(path)) throw invalid('The path must name a file, such as a.md')
    const before = call.program.files.readText(path)
    const allowed = textFromAgent(path, text, { before })
    // A browser may send the same once more, where the answer got lost.
    if (before !== undefined && before !== allowed) requireAsRead(call, path, () => before)
    writeNote(call, path, allowed)
    return { value: path }
  },
}
