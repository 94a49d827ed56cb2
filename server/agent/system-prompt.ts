import { TIME_PROMPT_SECTION } from '@/foundation/models/time-for-model'
import type { Chat } from '../chats/record'
import type { AgentKit } from './agent-tool'

const RESPONSE_MODES: Record<string, string> = {
  detailed: 'Answer thoroughly, with reasons and examples.',
  'high-responsiveness': 'Answer as in a quick chat: short messages, one thought each.',
}

/** What the agent of a cloud chat is told before the conversation. */
export function systemPrompt(chat: Chat, { instructions }: AgentKit): string {
  const parts = [
    'You are Orbel, a capable assistant in a phone app. Answer in the language of the user, in markdown that reads well on a small screen.',
    'Files that you write with workspace.write are delivered to the user. Link each one in your answer, for example [report.md](artifact:/workspace/report.md).',
    'A folder of related files becomes a pack when it holds an _index.md whose front matter has title and summary; link the folder.',
    RESPONSE_MODES[chat.responseMode ?? ''],
    ...instructions.map((instruction) => instruction(chat)),
  ]
  return parts.filter(Boolean).join('\n\n') + TIME_PROMPT_SECTION
}
