import { isBlankAssistantReply, isEmptyInterruptedReply } from '@/engine/free-chat/reply-debt'
import { endRunningTools } from '@/engine/reply/tool-execution-list'
import type { BackgroundTasks } from '../agent/background-tasks'
import { timeTool, workspaceTools } from '../agent/chat-tools'
import type { ServerCore } from '../core/server-core'
import { registerFiles } from './file-routes'
import { registerFreeChat } from './free-chat-routes'
import { registerInteractions } from './interaction-routes'
import { registerNotifySocket } from './notify-socket'
import type { Chat, StoredMessage } from './record'
import { registerSessions } from './session-routes'
import { registerTasks, registerTurns } from './turn-routes'

/** Cloud chats: their transcripts, replies, questions, files and background tasks. */
export function registerChats(core: ServerCore): void {
  const { tasks, undoLog } = core
  core.tools.push(timeTool, core.questions.tool, ...workspaceTools(core), tasks.tool)
  core.instructions.push((chat) => undoLog.promptFor(chat, core))
  settleBrokenOff(core, tasks)

  registerSessions(core, tasks)
  registerTurns(core)
  registerFreeChat(core)
  registerInteractions(core)
  registerFiles(core)
  registerTasks(core, tasks)
  registerNotifySocket(core)
}

/**
 * What ran when the server ended can't go on: replies count as stopped, or begin again when they had
 * said nothing yet; tasks may be resumed.
 */
function settleBrokenOff(core: ServerCore, tasks: BackgroundTasks): void {
  const { accounts, chats, turns } = core
  const all = accounts
    .all()
    .flatMap((account) => chats.all(account.id).map((chat) => ({ account, chat })))
  for (const { account, chat } of all) {
    tasks.markBrokenOff(chat)
    const open = chat.messages.filter(
      ({ role, turnOutcome }) => role === 'assistant' && !turnOutcome,
    )
    for (const reply of open) {
      // What was only being written for a tool has done nothing yet.
      reply.toolExecutions = endRunningTools(reply.toolExecutions ?? [])
      const question = isBlankAssistantReply(reply) && questionOf(chat, reply)
      if (question) chat.unanswered.push(question.id)
      reply.turnOutcome = question ? 'interrupted' : 'stopped'
    }
    if (open.length > 0) chats.changed(chat, ...open)
    // Once the agents have all their tools, they answer what was written during those replies.
    if (chat.unanswered.length > 0) setTimeout(() => turns.answerNext(account, chat)).unref()
  }
}

/**
 * What a reply was to answer. None where somebody else waits for the reply, nor at its second try: the
 * message itself may be what ends the server.
 */
function questionOf({ messages, unlisted }: Chat, reply: StoredMessage): StoredMessage | undefined {
  const before = messages.slice(0, messages.indexOf(reply))
  const last = before.at(-1)
  if (unlisted || (last && isEmptyInterruptedReply(last))) return undefined
  const { replyToMessageIds: ids } = reply
  return before.findLast(({ id, role }) => role === 'user' && (!ids || ids.includes(id)))
}
