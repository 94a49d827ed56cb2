import { readFileSync } from 'node:fs'
import type { JsonObject } from '@/foundation/values/json-values'
import type { AgentTool } from '../../agent/agent-tool'
import { requiredText } from '../../core/request-body'
import { notePathParts } from '../program/program-manifest'
import { PROGRAMS, type ProgramStore } from '../program/program-store'
import { validateProgram } from './program-tests'

const GUIDE = readFileSync(new URL('./authors-guide.md', import.meta.url), 'utf8')

const PATH = { type: 'string', description: 'Such as miniprog/packing-list/pages/list.html' }

const schema = (properties: JsonObject, required = Object.keys(properties)): JsonObject => ({
  type: 'object',
  properties,
  required,
})

/** The user's notes for the agents of cloud chats; those that are mini programs are checked at once. */
export function authorTools(programs: ProgramStore): AgentTool[] {
  const pathOf = (args: JsonObject) => {
    const path = notePathParts(requiredText(args, 'path'))?.join('/')
    if (path) return path
    throw new Error('The path must lead to a note.')
  }

  /** What the author should know of the program that a file belongs to. */
  function reviewOf(accountId: string, path: string): string {
    const [folder, pkg = ''] = path.split('/')
    const program = folder === PROGRAMS ? programs.find(accountId, pkg) : undefined
    if (!program) return ''
    const { ok, errors, warnings } = validateProgram(program)
    const notes = [...errors, ...warnings].map((note) => `- ${note}`)
    const state = ok ? `Ready. Link to it: [open](orbel://miniprog/${pkg})` : 'Not ready yet:'
    return `\n${[state, ...notes].join('\n')}`
  }

  return [
    {
      name: 'miniprog.guide',
      description: 'How to build a mini program. Read it before you write or change one.',
      parameters: schema({}),
      run: () => ({ text: GUIDE }),
    },
    {
      name: 'vault.list',
      description: "List the user's notes, and the files of their mini programs.",
      parameters: schema(
        { folder: { type: 'string', description: 'All, unless it is given' } },
        [],
      ),
      run({ folder }, { account }) {
        const below = notePathParts(folder ?? '')?.join('/')
        const files = programs.filesOf(account.id).list(below)
        return { text: files.map(({ path }) => path).join('\n') || '(nothing)' }
      },
    },
    {
      name: 'vault.read',
      description: 'Read a note, or a file of a mini program.',
      parameters: schema({ path: PATH }),
      run(args, { account }) {
        const path = pathOf(args)
        const text = programs.filesOf(account.id).readText(path)
        if (text === undefined) throw new Error('There is no such note.')
        return { text, summary: path }
      },
    },
    {
      name: 'vault.write',
      description: 'Write a note, or a file of a mini program: the whole text, also for a change.',
      parameters: schema({ path: PATH, content: { type: 'string' } }),
      announce: ({ path }) => (typeof path === 'string' ? path : undefined),
      run(args, { account }) {
        const path = pathOf(args)
        if (!/[^/]\.[a-z0-9]+$/i.test(path)) throw new Error('The path must name a file.')
        programs.filesOf(account.id).write(path, String(args.content ?? ''))
        return { text: `Saved ${path}.${reviewOf(account.id, path)}`, summary: path }
      },
    },
    {
      name: 'vault.delete',
      description: 'Delete a note, or a file of a mini program.',
      parameters: schema({ path: PATH }),
      run(args, { account }) {
        const path = pathOf(args)
        const files = programs.filesOf(account.id)
        if (files.read(path) === undefined) throw new Error('There is no such note.')
        files.remove(path)
        return { text: `Deleted ${path}`, summary: path }
      },
    },
  ]
}
