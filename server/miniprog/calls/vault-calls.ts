import { textFromAgent } from '@/vault/text/text-from-agent'
import { ApiError } from '../../core/api-error'
import { rightsOf } from '../program/agreements'
import { notePathParts } from '../program/program-manifest'
import type { Grant, Program } from '../program/program-store'
import { type CallMethod, denied, invalid, type ProgramCall, textParam } from './program-call'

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
  const need = rightsOf(call).vault.find((wanted) => isBelow(path, wanted.path))
  if (!need || (access === 'write' && need.access === 'read')) {
    throw denied(`manifest.json doesn't ask to ${access} ${path}`)
  }
  if (isOpenTo(call.program, path, access)) return path
  throw new ApiError(403, `The user has not opened ${need.path}/ yet`, 'GRANT_REQUIRED', {
    detail: { path: need.path, access },
  })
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
    const { files } = call.program
    files.write(path, textFromAgent(path, text, { before: files.readText(path) }))
    return { value: path }
  },
}
