import { isValidMiniprogPackageName } from '@/api/miniprog/package-names'
import { isFork } from '@/foundation/records/chat-interactions'
import { looksBinaryText } from '@/foundation/values/file-kinds'
import { asText, type JsonObject } from '@/foundation/values/json-values'
import {
  type AgentTool,
  parameterSchema,
  type ToolAnswer,
  type ToolContext,
} from '../agent/agent-tool'
import { requiredText } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import { validateProgram } from '../miniprog/authoring/program-tests'
import { notePathParts } from '../miniprog/program/program-manifest'
import { PROGRAM_DATA, PROGRAMS, type ProgramStore } from '../miniprog/program/program-store'
import { changeNote, findNotes, newestNotes, notePath, restoreNote, textAfter } from './agent-notes'

const PATH = { type: 'string', description: 'Such as miniprog/packing-list/pages/list.html' }

const UNDOING = {
  redo: { type: 'boolean', description: 'true to take the last undoing back' },
  anyway: {
    type: 'boolean',
    description:
      'true if what the user has written there since is to go, too. They are asked to agree: don’t ask before',
  },
}

const MAX_FOUND = 20

/** For the agents of cloud chats: the user's notes, and mini programs, as the notes that they are. */
export function vaultTools(
  programs: ProgramStore,
  { questions, undoLog }: Pick<ServerCore, 'questions' | 'undoLog'>,
): AgentTool[] {
  function pathOf(args: JsonObject, ...folders: string[]): string {
    const [folder = '', pkg, ...rest] = notePathParts(requiredText(args, 'path')) ?? []
    if (folders.includes(folder) && isValidMiniprogPackageName(pkg) && rest.length > 0) {
      return [folder, pkg, ...rest].join('/')
    }
    // Agents would build an entry into the program's code.
    const hint = folder === PROGRAM_DATA ? ' Things are entered in the program, by its user.' : ''
    throw new Error(`The path must lead to a file in ${folders.join('/ or ')}/{package}/.${hint}`)
  }

  async function change(
    tool: 'vault.write' | 'vault.edit',
    args: JsonObject,
    context: ToolContext,
  ): Promise<ToolAnswer> {
    const { account, chat } = context
    const files = programs.filesOf(account.id)
    const note = notePath(args)
    if (note) return changeNote(tool, args, { path: note, files, questions, undoLog, context })
    if (isFork(chat)) throw new Error('Here you can only add notes, such as "Inbox/Packing.md".')
    const path = pathOf(args, PROGRAMS)
    if (!/[^/]\.[a-z0-9]+$/i.test(path)) throw new Error('The path must name a file.')
    const before = files.readText(path)
    if (tool === 'vault.edit' && before === undefined) throw new Error('There is no such file.')
    const after = textAfter(tool, args, { path, before, chat })
    keepForUndo(context, path, before, after)
    files.write(path, after)
    return { text: `Saved ${path}.${reviewOf(account.id, path)}`, summary: path }
  }

  /** Of a program's file. Were a picture kept as a text, it would come back spoilt. */
  function keepForUndo(context: ToolContext, storePath: string, before?: string, after?: string) {
    if (looksBinaryText(before ?? '')) return
    undoLog.add(context, { isVault: true, storePath, before, after })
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
      name: 'vault.search',
      description: "Search the user's notes for words. Also tells the newest notes.",
      parameters: parameterSchema({ query: { type: 'string', description: 'One or more words' } }),
      run(args, { account }) {
        const query = requiredText(args, 'query')
        const files = programs.filesOf(account.id)
        const found = findNotes(files, query.toLowerCase().split(/\s+/).filter(Boolean))
        const hits =
          found.length > 0 ? found.slice(0, MAX_FOUND) : ['Nothing in the notes that are synced.']
        const rest = found.length - MAX_FOUND
        if (rest > 0) hits.push(`… and ${rest} more notes`)
        const text = [...hits, '', 'The newest notes:', ...newestNotes(files)].join('\n')
        return { text, summary: `“${query}”: ${found.length}` }
      },
    },
    {
      name: 'vault.read',
      description: 'Read a note, or a file of a mini program or of its data.',
      parameters: parameterSchema({ path: PATH }),
      run(args, { account }) {
        const path = notePath(args) ?? pathOf(args, PROGRAMS, PROGRAM_DATA)
        const text = programs.filesOf(account.id).readText(path)
        if (text === undefined) throw new Error('There is no such file.')
        return { text, summary: path }
      },
    },
    {
      name: 'vault.write',
      description:
        'Add a note for the user, such as "Inbox/Packing.md"; link it in your answer as [[Inbox/Packing.md|Packing]]. ' +
        'One that you have written in this chat you can replace, by its whole text. ' +
        'In notes, pictures from the web become links, unless the user has written their address. ' +
        'Or write a new file of a mini program.',
      parameters: parameterSchema({ path: PATH, content: { type: 'string' } }),
      announce: ({ path }) => asText(path),
      run: (args, context) => change('vault.write', args, context),
    },
    {
      name: 'vault.edit',
      description:
        'Change one passage of a note or of a file of a mini program; the rest stays as it is. ' +
        'For several passages, call it several times at once. ' +
        'Before words of the user go, they see the change and are asked to agree: don’t ask before.',
      parameters: parameterSchema(
        {
          path: PATH,
          passage: {
            type: 'string',
            description:
              'What to replace, word for word, with enough around it to stand there only once. ' +
              'Leave it out to add a line at the end',
          },
          text: { type: 'string', description: 'What comes in its place' },
          all: { type: 'boolean', description: 'true to replace the passage wherever it stands' },
        },
        ['path', 'text'],
      ),
      announce: ({ path }) => asText(path),
      run: (args, context) => change('vault.edit', args, context),
    },
    {
      name: 'vault.restore',
      description:
        'Undo: put a note or a file of a mini program back as it was before the last reply in the cloud that ' +
        'changed it, in any chat. Several edits by one reply go at once. Call it again to go further back, also to ' +
        'what was undone earlier.',
      parameters: parameterSchema({ path: PATH, ...UNDOING }, ['path']),
      announce: ({ path }) => asText(path),
      async run(args, context) {
        const path = notePath(args) ?? pathOf(args, PROGRAMS)
        const files = programs.filesOf(context.account.id)
        const answer = await restoreNote(args, { path, files, questions, undoLog, context })
        return { ...answer, text: answer.text + reviewOf(context.account.id, path) }
      },
    },
    {
      name: 'vault.delete',
      description: 'Delete a file of a mini program.',
      parameters: parameterSchema({ path: PATH }),
      run(args, context) {
        const path = pathOf(args, PROGRAMS)
        const files = programs.filesOf(context.account.id)
        const before = files.readText(path)
        if (before === undefined) throw new Error('There is no such file.')
        keepForUndo(context, path, before)
        files.remove(path)
        return { text: `Deleted ${path}`, summary: path }
      },
    },
  ]
}
