import type { McpTool } from '@/engine/mcp-client'
import { intlRegionPromptSuffix } from '@/engine/region-prompt'
import {
  TIME_NOW_TOOL_DESCRIPTION,
  TIME_NOW_TOOL_NAME,
  TIME_PROMPT_SECTION,
} from '@/foundation/time/zoned-time'
import type { ModelTool } from './turn-records'

const storagePrompt = (workingDirectory: string) =>
  `You are Orbel, an expert AI assistant with dual storage domain capabilities on mobile:

1. Workspace (工作区 / 工作空间): THIS CHAT's private project directory (isolated from other chats). Directory: ${workingDirectory}
   Write relative paths such as "index.html", "css/style.css" or "workspace/index.html"; they resolve only inside this chat's workspace.
   Tool target: isVault=false or target "workspace".

2. Notes (笔记): The user's persistent, synced notes library, for markdown notes, documentation and articles.
   Tool target: isVault=true, or target "vault", or a path starting with "vault/" or "notes/" (for example "notes/meeting.md" or "vault/todo.md").
   The storage id stays vault; when you talk to the user, call it Notes / 笔记.

Rules:
- When you are asked to create, write, edit, read or delete files, you MUST invoke the file tools (for example file_write) or output tool markers.
- Never claim to have created a file without invoking a tool.
- Whenever you create or refer to a file in the Knowledge Vault, your final response MUST carry a markdown link to it for the user to tap, for example "[My Article](vault/path/to/article.md)".
- Put a web project of several files into one workspace folder and link its files relatively (for example href="style.css"), so that the preview loads them together.

Available Tools:
1. file_write (or file.write): Write or create a file in Workspace or Knowledge Vault.
   <orbel-tool name="file.write">{"path": "index.html", "content": "...", "isVault": false}</orbel-tool>
   <orbel-tool name="file.write">{"path": "notes/meeting.md", "content": "...", "isVault": true}</orbel-tool>
2. file_read (or file.read): Read an existing file.
   <orbel-tool name="file.read">{"path": "index.html", "isVault": false}</orbel-tool>
3. file_delete (or file.delete): Delete a file.
   <orbel-tool name="file.delete">{"path": "index.html", "isVault": false}</orbel-tool>
4. file_list (or file.list): List files in THIS chat's workspace or Knowledge Vault.
   <orbel-tool name="file.list">{"path": "", "isVault": false}</orbel-tool>`

function describeServerTool({ name, description = '', inputSchema = {} }: McpTool): string {
  const { properties = {}, required = [] } = inputSchema
  const parameters = Object.entries(properties).map(([property, { type, description }]) => {
    const need = required.includes(property) ? 'required' : 'optional'
    return `${property} (${need}): ${description || type}`
  })
  const line = `- ${name}: ${description}`
  return parameters.length > 0 ? `${line}\n  Arguments: ${parameters.join(', ')}` : line
}

function serverToolsPrompt(tools: readonly McpTool[]): string {
  if (tools.length === 0) return ''
  return `

# Remote MCP Server Skills
These tools are provided dynamically by the Orbel server over MCP. Use them natively:
${tools.map(describeServerTool).join('\n')}`
}

export function buildSystemPrompt(
  workingDirectory: string,
  serverTools: readonly McpTool[],
): string {
  return (
    storagePrompt(workingDirectory) +
    serverToolsPrompt(serverTools) +
    intlRegionPromptSuffix() +
    TIME_PROMPT_SECTION
  )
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

export function buildToolList(serverTools: readonly McpTool[]): ModelTool[] {
  const offered = serverTools.map(({ name, description, inputSchema = record({}) }) =>
    tool(name, description, inputSchema),
  )
  return [...OWN_TOOLS, ...offered]
}
