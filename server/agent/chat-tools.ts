import { contentArgument, isYes } from '@/engine/turn/tool-call-chunks'
import {
  TIME_NOW_TOOL_DESCRIPTION,
  TIME_NOW_TOOL_NAME,
  timeNowResult,
} from '@/foundation/models/time-for-model'
import { looksBinaryText } from '@/foundation/values/file-kinds'
import { normalizeWorkspacePath } from '@/vault/workspace/workspace-paths'
import type { Chat } from '../chats/record'
import { requiredText } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import { type AgentTool, parameterSchema, type ToolAnswer, type ToolContext } from './agent-tool'

const NO_FILE = 'There is no such file.'

/** Each chat has files of its own. */
const fileIn = ({ id }: Chat, path: string) => ({
  isVault: false,
  storePath: `${id}${normalizeWorkspacePath(path)}`,
})

const path = { type: 'string', description: 'Such as report.md or site/index.html' }

/** The chat's own files; what is written here is delivered to the user. */
export function workspaceTools({
  workspace,
  undoLog,
}: Pick<ServerCore, 'workspace' | 'undoLog'>): AgentTool[] {
  /** Without a text, the file goes. */
  function change(
    path: string,
    after: string | undefined,
    context: ToolContext,
    step?: 'undo' | 'redo',
  ): ToolAnswer {
    const { chat, tell } = context
    const before = workspace.read(chat, path)
    if (!looksBinaryText(before ?? '')) {
      undoLog.add(context, { ...fileIn(chat, path), before, after, step })
    }
    let file = workspace.find(chat, path)
    if (after !== undefined) {
      file = workspace.write(chat, path, after)
      tell({ type: 'artifact-upsert', artifact: file })
    } else if (file) {
      workspace.remove(chat, file)
      tell({ type: 'artifact-delete', artifact: file })
    } else {
      throw new Error(NO_FILE)
    }
    const done = after === undefined ? 'Deleted' : 'Saved'
    return { text: `${done} ${file.path} (${file.bytes} bytes)`, summary: file.path }
  }

  return [
    {
      name: 'workspace.write',
      description: 'Write a text file into the workspace of this chat and deliver it to the user.',
      parameters: parameterSchema({ path, content: { type: 'string' } }),
      run: (args, context) => change(requiredText(args, 'path'), contentArgument(args), context),
    },
    {
      name: 'workspace.read',
      description: 'Read a text file of the workspace.',
      parameters: parameterSchema({ path }),
      run(args, { chat }) {
        const text = workspace.read(chat, requiredText(args, 'path'))
        if (text === undefined) throw new Error(NO_FILE)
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
      run: (args, context) => change(requiredText(args, 'path'), undefined, context),
    },
    {
      name: 'workspace.restore',
      description:
        'Undo: put a file of the workspace back as it was before your last reply that changed or deleted it. ' +
        'Call it again to go further back, also to what was undone earlier.',
      parameters: parameterSchema(
        { path, redo: { type: 'boolean', description: 'true to take the last undoing back' } },
        ['path'],
      ),
      run(args, context) {
        const path = requiredText(args, 'path')
        const { chat } = context
        const now = workspace.read(chat, path)
        const how = { redo: isYes(args.redo) }
        const plan = undoLog.planRestore(chat, fileIn(chat, path), now, how)
        if (!plan) throw new Error('Nothing was done to this file that could be undone.')
        const answer = change(path, plan.after, context, plan.step)
        return { ...answer, text: `${answer.text}.${plan.hint}` }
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
