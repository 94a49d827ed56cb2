import { contentArgument } from '@/engine/turn/tool-call-chunks'
import {
  TIME_NOW_TOOL_DESCRIPTION,
  TIME_NOW_TOOL_NAME,
  timeNowResult,
} from '@/foundation/models/time-for-model'
import type { Workspace } from '../chats/workspace'
import { requiredText } from '../core/request-body'
import { type AgentTool, parameterSchema } from './agent-tool'

const path = { type: 'string', description: 'Such as report.md or site/index.html' }

/** The chat's own files; what is written here is delivered to the user. */
export function workspaceTools(workspace: Workspace): AgentTool[] {
  return [
    {
      name: 'workspace.write',
      description: 'Write a text file into the workspace of this chat and deliver it to the user.',
      parameters: parameterSchema({ path, content: { type: 'string' } }),
      run(args, { chat, tell }) {
        const file = workspace.write(chat, requiredText(args, 'path'), contentArgument(args))
        tell({ type: 'artifact-upsert', artifact: file })
        return { text: `Saved ${file.path} (${file.bytes} bytes)`, summary: file.path }
      },
    },
    {
      name: 'workspace.read',
      description: 'Read a text file of the workspace.',
      parameters: parameterSchema({ path }),
      run(args, { chat }) {
        const text = workspace.read(chat, requiredText(args, 'path'))
        if (text === undefined) throw new Error('There is no such file.')
        return { text, summary: String(args.path) }
      },
    },
    {
      name: 'workspace.list',
      description: 'List the files of the workspace.',
      parameters: parameterSchema({}),
      run: (_, { chat }) => ({
        text: chat.files.map((file) => file.path).join('\n') || '(no files)',
      }),
    },
    {
      name: 'workspace.delete',
      description: 'Delete a file of the workspace.',
      parameters: parameterSchema({ path }),
      run(args, { chat, tell }) {
        const file = workspace.find(chat, requiredText(args, 'path'))
        if (!file) throw new Error('There is no such file.')
        workspace.remove(chat, file)
        tell({ type: 'artifact-delete', artifact: file })
        return { text: `Deleted ${file.path}`, summary: file.path }
      },
    },
  ]
}

export const timeTool: AgentTool = {
  name: TIME_NOW_TOOL_NAME,
  description: TIME_NOW_TOOL_DESCRIPTION,
  parameters: { type: 'object', properties: {} },
  run: (_, { account }) => timeNowResult(new Date(), account.timezone),
}
