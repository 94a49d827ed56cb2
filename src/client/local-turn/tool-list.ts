import type { McpTool } from '@/engine/mcp-client'
import type { ModelTool } from '@/engine/turn/turn-host'
import { TIME_NOW_TOOL_DESCRIPTION, TIME_NOW_TOOL_NAME } from '@/foundation/models/time-for-model'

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

const tool = (name: string, description: string | undefined, parameters: object): ModelTool => ({
  type: 'function',
  function: { name, description, parameters },
})

const isVault = yesOrNo('true for the Knowledge Vault, false for the Workspace.')

const OWN_TOOLS: readonly ModelTool[] = [
  tool(TIME_NOW_TOOL_NAME, TIME_NOW_TOOL_DESCRIPTION, record({})),
  tool(
    'ask.user',
    'Ask the user one or more structured multiple-choice questions and wait for the answers. Only for ' +
      'branching decisions that materially change what you do next, with 2–4 clear options. Never use ' +
      'it for ordinary chat, to get file operations approved, or to collect secrets or passwords.',
    record(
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
  ),
  tool(
    'file_write',
    'Write or create a file in the Workspace (working outputs, code, scratchpads) or the Knowledge ' +
      'Vault (synced notes and articles).',
    record(
      {
        path: text('Relative path, such as "workspace/test.md" or "notes/todo.md".'),
        content: text('The whole text of the file.'),
        isVault,
      },
      ['path', 'content'],
    ),
  ),
  tool(
    'file_read',
    'Read an existing file from the Workspace or the Knowledge Vault.',
    record({ path: text('Relative path of the file.'), isVault }, ['path']),
  ),
  tool(
    'file_list',
    'List the files in the Workspace or the Knowledge Vault.',
    record({ path: text('Subfolder to list; leave it out for everything.'), isVault }),
  ),
  tool(
    'file_delete',
    'Delete a file from the Workspace or the Knowledge Vault.',
    record({ path: text('Relative path of the file.'), isVault }, ['path']),
  ),
]

/** The tools that the model may call: the app's own and those of the server. */
export function buildToolList(serverTools: readonly McpTool[]): ModelTool[] {
  const offered = serverTools.map(({ name, description, inputSchema = record({}) }) =>
    tool(name, description, inputSchema),
  )
  return [...OWN_TOOLS, ...offered]
}
