import type { CloudJob } from '@/api/chat/cloud-chat-records'
import { TIME_PROMPT_SECTION } from '@/foundation/models/time-for-model'
import type { Chat } from '../chats/record'
import type { AgentKit } from './agent-tool'
import { CLOUD_APP_GUIDE } from './app-guide'

const RESPONSE_MODES: Record<string, string> = {
  detailed: 'Answer thoroughly, with reasons and examples.',
  'high-responsiveness': 'Answer as in a quick chat: short messages, one thought each.',
}

const MAX_TASKS = 10
const TASK_STATES: Record<string, string> = { ok: 'done', cancelled: 'ended by the user' }

const taskLine = ({ summary = '', status }: CloudJob) =>
  `- ${summary.replace(/\s+/g, ' ')}: ${TASK_STATES[status] ?? status}`

/** What the agent of a cloud chat is told before the conversation; and of its work in the background. */
export function systemPrompt(
  chat: Chat,
  { instructions }: AgentKit,
  tasks: CloudJob[] = [],
): string {
  const parts = [
    'You are Orbel, a capable assistant in a phone app. Answer in the language of the user, in markdown that reads well on a small screen.',
    'Files that you write with workspace.write are delivered to the user. Link each one in your answer, for example [report.md](artifact:/workspace/report.md).',
    'A folder of related files becomes a pack when it holds an _index.md whose front matter has title and summary. It lists its files by itself; links to them in the index lead nowhere. Link the folder on a line of its own.',
    CLOUD_APP_GUIDE,
    RESPONSE_MODES[chat.responseMode ?? ''],
    ...instructions.map((instruction) => instruction(chat)),
    tasks.length > 0 &&
      ['Tasks in the background:', ...tasks.slice(-MAX_TASKS).map(taskLine)].join('\n'),
  ]
  return parts.filter(Boolean).join('\n\n') + TIME_PROMPT_SECTION
}
