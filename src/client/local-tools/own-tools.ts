import type { McpTool } from '@/engine/mcp-client'
import { contentArgument, isYes } from '@/engine/turn/tool-call-chunks'
import type { ModelTool } from '@/engine/turn/turn-host'
import { errorText } from '@/foundation/async/error-text'
import {
  TIME_NOW_TOOL_DESCRIPTION,
  TIME_NOW_TOOL_NAME,
  timeNowResult,
} from '@/foundation/models/time-for-model'
import {
  askAnswersLine,
  formatAskAnswersForModel,
  parseAskUserQuestions,
} from '@/foundation/records/ask-user-questions'
import { asText, type JsonObject } from '@/foundation/values/json-values'
import type { LocalParts } from '../local-turn/local-parts'
import type { LocalTurnToken } from '../turns/running-turns'
import { isForNotes, type LocalFileTools, pathArgument } from './local-file-tools'
import { doneWithFile, failedTool, type ToolOutcome } from './tool-outcomes'

/** Something that the agent on this device can do. An error it throws is told to the model. */
interface LocalTool {
  name: string
  description: string
  /** JSON schema of an object. */
  parameters: object
  run(args: JsonObject, context: LocalToolContext): ToolOutcome | Promise<ToolOutcome>
}

interface LocalToolContext {
  turn: LocalTurnToken
  files: LocalFileTools
  askUserStore: LocalParts['askUserStore']
}

const text = (description?: string) => ({ type: 'string', ...(description && { description }) })
const yesOrNo = (description?: string) => ({ type: 'boolean', ...(description && { description }) })
const listOf = (items: object, description?: string) => ({
  type: 'array',
  ...(description && { description }),
  items,
})
const record = (properties: Record<string, object>, required: string[] = []) => ({
  type: 'object',
  properties,
  ...(required.length > 0 && { required }),
})

const isVault = yesOrNo('true for the Knowledge Vault, false for the Workspace.')

/** Of what a search finds. */
const MOST_LINES = 100

/** The system prompt names the file tools as well, for models that write their calls into the text. */
const OWN_TOOLS: readonly LocalTool[] = [
  {
    name: TIME_NOW_TOOL_NAME,
    description: TIME_NOW_TOOL_DESCRIPTION,
    parameters: record({}),
    run() {
      const { text, summary } = timeNowResult()
      return { toolName: TIME_NOW_TOOL_NAME, status: 'success', summary, result: text }
    },
  },
  {
    name: 'ask.user',
    description:
      'Ask the user one or more structured multiple-choice questions and wait for the answers. Only for ' +
      'branching decisions that materially change what you do next, with 2–4 clear options. Never use ' +
      'it for ordinary chat, to get file operations approved, or to collect secrets or passwords.',
    parameters: record(
      {
        questions: listOf(
          record(
            {
              id: text(),
              prompt: text(),
              allowMultiple: yesOrNo(),
              allowOther: yesOrNo(),
              options: listOf(
                record({ id: text(), label: text(), description: text() }, ['id', 'label']),
              ),
            },
            ['prompt', 'options'],
          ),
          '1–8 questions; prefer a single decisive one.',
        ),
      },
      ['questions'],
    ),
    run: askUser,
  },
  {
    name: 'file_write',
    description:
      'Write or create a file in the Workspace (working outputs, code, scratchpads) or the Knowledge ' +
      'Vault (synced notes and articles).',
    parameters: record(
      {
        path: text('Relative path, such as "workspace/test.md" or "notes/todo.md".'),
        content: text('The whole text of the file.'),
        isVault,
      },
      ['path', 'content'],
    ),
    async run(args, { files }) {
      const { file, place, done } = fileOfCall(files, 'write', args)
      const change = await files.write(file, contentArgument(args))
      return { ...done, summary: `Created ${file.path} in ${place}`, structuredPaths: [change] }
    },
  },
  {
    name: 'file_edit',
    description:
      'Change one passage of a file, or add to its end; the rest stays as it is. Better than file_write ' +
      'for a file that exists.',
    parameters: record(
      {
        path: text('Relative path of the file.'),
        passage: text(
          'What to replace, word for word, with enough around it to stand there only once. Leave it out ' +
            'to add a line at the end.',
        ),
        text: text('What comes in its place.'),
        all: yesOrNo('true to replace the passage wherever it stands.'),
        isVault,
      },
      ['path', 'text'],
    ),
    async run(args, { files }) {
      const { file, place, done } = fileOfCall(files, 'write', args)
      // Some models name it as for file_write. Without it, the passage would only go.
      const content = contentArgument({ content: args.text ?? args.content })
      const passage = String(args.passage ?? '')
      const change = await files.edit(file, passage, content, isYes(args.all))
      const summary = `Changed ${file.path} in ${place}`
      return { ...done, summary, result: '', structuredPaths: [change] }
    },
  },
  {
    name: 'file_read',
    description: 'Read an existing file from the Workspace or the Knowledge Vault.',
    parameters: record({ path: text('Relative path of the file.'), isVault }, ['path']),
    async run(args, { files }) {
      const { file, place, done } = fileOfCall(files, 'read', args)
      const result = await files.read(file)
      const summary = `Read ${file.path || '.'} from ${place} (${result.length} chars)`
      return { ...done, summary, result }
    },
  },
  {
    name: 'file_list',
    description: 'List the files in the Workspace or the Knowledge Vault.',
    parameters: record({ path: text('Subfolder to list; leave it out for everything.'), isVault }),
    async run(args, { files }) {
      const { file, place, done } = fileOfCall(files, 'list', args)
      const paths = await files.list(file)
      return {
        ...done,
        summary: `Found ${paths.length} files in ${place}`,
        result: paths.join('\n'),
      }
    },
  },
  {
    name: 'file_search',
    description:
      'Search all notes of the Knowledge Vault for a word or part of one: gives the lines that hold it, ' +
      'each with its note.',
    parameters: record({ words: text('Found only where they stand in one line like this.') }, [
      'words',
    ]),
    async run(args, { files }) {
      const words = asText(args.words)?.trim() ?? ''
      const found = await files.search(words)
      const rest = found.length - MOST_LINES
      return {
        toolName: 'kb.search',
        status: 'success',
        summary: `Searched Notes for "${words}"`,
        result: [
          ...found.slice(0, MOST_LINES),
          ...(rest > 0 ? [`… and ${rest} more lines`] : []),
          ...(found.length === 0 ? ['Nothing was found.'] : []),
        ].join('\n'),
      }
    },
  },
  {
    name: 'file_delete',
    description:
      'Delete a file from the Workspace or the Knowledge Vault. Only texts can be restored: before you ' +
      'delete a picture or the like, ask the user whether it may be gone for good.',
    parameters: record({ path: text('Relative path of the file.'), isVault }, ['path']),
    async run(args, { files }) {
      const { file, place, done } = fileOfCall(files, 'delete', args)
      const change = await files.remove(file)
      return { ...done, summary: `Deleted ${file.path} from ${place}`, structuredPaths: [change] }
    },
  },
  {
    name: 'file_restore',
    description:
      'Undo: put a file of the Workspace or the Knowledge Vault back as it was before the last reply ' +
      'that changed or deleted it, in any chat on this device. Several edits by one reply go at once. ' +
      'Call it again to go further back, also to what was undone earlier.',
    parameters: record(
      {
        path: text('Relative path of the file.'),
        isVault,
        redo: yesOrNo('true to take the last undoing back.'),
        anyway: yesOrNo(
          'true if the user agrees that what they have written there since goes, too.',
        ),
      },
      ['path'],
    ),
    async run(args, { files }) {
      const { file, place, done } = fileOfCall(files, 'write', args)
      const { redo, anyway } = args
      const how = { redo: isYes(redo), anyway: isYes(anyway) }
      const { change, hint } = await files.restore(file, how)
      const summary = `Restored ${file.path} in ${place} (${change.contentAfter?.length ?? 0} chars)`
      return { ...done, summary, result: hint.trim(), structuredPaths: [change] }
    },
  },
]

function fileOfCall(files: LocalFileTools, operation: string, args: JsonObject) {
  const file = files.locate(pathArgument(args), isForNotes(args))
  const place = file.isVault ? 'Notes' : 'Workspace'
  return { file, place, done: doneWithFile(operation, file) }
}

/** Puts questions to the user and waits. A stop of the turn counts as no answer. */
async function askUser(
  args: JsonObject,
  { askUserStore, turn }: LocalToolContext,
): Promise<ToolOutcome> {
  const toolName = 'ask.user'
  const { signal } = turn.abort
  try {
    const questions = parseAskUserQuestions(args)
    if (signal.aborted) throw new Error('Cancelled')
    const { request, promise } = askUserStore.requestAnswers(turn.sessionId, questions)
    const cancel = () =>
      askUserStore.respond({ requestId: request.id, cancelled: true, answers: [] })
    signal.addEventListener('abort', cancel)
    const response = await promise
    signal.removeEventListener('abort', cancel)

    if (response.cancelled) {
      return failedTool(toolName, 'User cancelled the question.', '询问已取消')
    }
    const answers = response.answers.filter(
      ({ selectedOptionIds, otherText }) => selectedOptionIds.length > 0 || otherText?.trim(),
    )
    return {
      toolName,
      status: 'success',
      summary: askAnswersLine(questions, answers),
      result: formatAskAnswersForModel(answers),
    }
  } catch (error) {
    return failedTool(toolName, errorText(error), '询问失败')
  }
}

/** Models write a point in a name as a low line, and the other way round. */
const spelling = (name: string) => name.replaceAll('_', '.')

export const ownToolNamed = (name: string): LocalTool | undefined =>
  OWN_TOOLS.find((tool) => spelling(tool.name) === spelling(name))

/** The tools that the model may call: the app's own and those of the server. */
export function buildToolList(serverTools: readonly McpTool[]): ModelTool[] {
  const offered = serverTools.map(({ name, description, inputSchema = record({}) }) => ({
    name,
    description,
    parameters: inputSchema,
  }))
  const own = OWN_TOOLS.map(({ run, ...described }) => described)
  return [...own, ...offered].map((described) => ({ type: 'function', function: described }))
}
