import { readFileSync } from 'node:fs'
import { isValidMiniprogPackageName } from '@/api/miniprog/package-names'
import { contentArgument } from '@/engine/turn/tool-call-chunks'
import { isWrittenByUser } from '@/foundation/records/chat-interactions'
import type { JsonObject } from '@/foundation/values/json-values'
import { misleads } from '@/foundation/values/reversing-letters'
import { textFromAgent } from '@/vault/text/text-from-agent'
import { type AgentTool, parameterSchema, type ToolContext } from '../../agent/agent-tool'
import { requiredText } from '../../core/request-body'
import { notePathParts } from '../program/program-manifest'
import { PROGRAM_DATA, PROGRAMS, type ProgramStore } from '../program/program-store'
import { validateProgram } from './program-tests'

const GUIDE = readFileSync(new URL('./authors-guide.md', import.meta.url), 'utf8')

const PATH = { type: 'string', description: 'Such as miniprog/packing-list/pages/list.html' }

/**
 * Mini programs for the agents of cloud chats, as the notes that they are. Other notes they can only
 * add: whoever misleads an agent must not get at what the user has written.
 */
export function authorTools(programs: ProgramStore): AgentTool[] {
  function pathOf(args: JsonObject, ...folders: string[]): string {
    const [folder = '', pkg, ...rest] = notePathParts(requiredText(args, 'path')) ?? []
    if (folders.includes(folder) && isValidMiniprogPackageName(pkg) && rest.length > 0) {
      return [folder, pkg, ...rest].join('/')
    }
    throw new Error(`The path must lead to a file in ${folders.join('/ or ')}/{package}/.`)
  }

  /** Nothing for a path in the folders of programs, which have rules of their own. */
  function notePath({ path }: JsonObject): string | undefined {
    const parts = notePathParts(path) ?? []
    const isProgram = parts[0] === PROGRAMS || parts[0] === PROGRAM_DATA
    const isPlain = parts.every((part) => !part.startsWith('.') && !misleads(part))
    return isPlain && !isProgram && /.\.md$/i.test(parts.at(-1) ?? '') ? parts.join('/') : undefined
  }

  function textOf(args: JsonObject, path: string, { account, chat }: ToolContext) {
    const written = chat.messages.filter(isWrittenByUser)
    const messages = written.map((message) => message.content)
    const before = programs.filesOf(account.id).readText(path)
    return textFromAgent(path, contentArgument(args), { before, messages })
  }

  function addNote(accountId: string, path: string, content: string): void {
    const notes = programs.filesOf(accountId)
    if (notes.read(path) !== undefined) {
      throw new Error('There is a note of this name. You can only add notes: choose another name.')
    }
    notes.write(path, content)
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
      parameters: parameterSchema({}),
      announce: () => "Reading the authors' guide",
      run: () => ({ text: GUIDE }),
    },
    {
      name: 'vault.list',
      description: "List the files of the user's mini programs, or of one of them.",
      parameters: parameterSchema({ pkg: { type: 'string', description: 'Its package name' } }, []),
      run({ pkg }, { account }) {
        const all = [PROGRAMS, PROGRAM_DATA].flatMap((folder) =>
          programs.filesOf(account.id).list(pkg ? `${folder}/${pkg}` : folder),
        )
        return { text: all.map(({ path }) => path).join('\n') || '(nothing)' }
      },
    },
    {
      name: 'vault.read',
      description: 'Read a file of a mini program, or of its data.',
      parameters: parameterSchema({ path: PATH }),
      run(args, { account }) {
        const path = pathOf(args, PROGRAMS, PROGRAM_DATA)
        const text = programs.filesOf(account.id).readText(path)
        if (text === undefined) throw new Error('There is no such file.')
        return { text, summary: path }
      },
    },
    {
      name: 'vault.write',
      description:
        'Add a note for the user, such as "Inbox/Packing.md"; link it in your answer as [[Inbox/Packing.md|Packing]]. ' +
        'In notes, pictures from the web become links, unless the user has written their address. ' +
        'Or write a file of a mini program: the whole text, also for a change.',
      parameters: parameterSchema({ path: PATH, content: { type: 'string' } }),
      announce: ({ path }) => (typeof path === 'string' ? path : undefined),
      run(args, context) {
        const { account } = context
        const note = notePath(args)
        if (note) {
          addNote(account.id, note, textOf(args, note, context))
          return { text: `Added ${note}.`, summary: note }
        }
        const path = pathOf(args, PROGRAMS)
        if (!/[^/]\.[a-z0-9]+$/i.test(path)) throw new Error('The path must name a file.')
        programs.filesOf(account.id).write(path, textOf(args, path, context))
        return { text: `Saved ${path}.${reviewOf(account.id, path)}`, summary: path }
      },
    },
    {
      name: 'vault.delete',
      description: 'Delete a file of a mini program.',
      parameters: parameterSchema({ path: PATH }),
      run(args, { account }) {
        const path = pathOf(args, PROGRAMS)
        const files = programs.filesOf(account.id)
        if (files.read(path) === undefined) throw new Error('There is no such file.')
        files.remove(path)
        return { text: `Deleted ${path}`, summary: path }
      },
    },
  ]
}
