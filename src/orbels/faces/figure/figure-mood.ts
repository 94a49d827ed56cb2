import type { LocalizedText } from '@/api/orbels/cloud-orbel-catalog'

/** What a figure's face tells, with the name of that state and its tone in a status line. */
export const FIGURE_MOOD_LABELS = {
  idle: { en: 'Idle', zh: '待机' },
  think: { en: 'Thinking', zh: '思考' },
  work: { en: 'Working', zh: '工作中' },
  wait: { en: 'Needs you', zh: '等你确认' },
  happy: { en: 'Done', zh: '完成' },
  error: { en: 'Error', zh: '出错' },
  sleep: { en: 'Resting', zh: '休眠' },
} satisfies Record<string, LocalizedText>

export type FigureMood = keyof typeof FIGURE_MOOD_LABELS

export const FIGURE_MOODS = Object.keys(FIGURE_MOOD_LABELS) as FigureMood[]

/** How a status line that names the mood is styled. */
export const MOOD_STATUS_CLASSES: Record<FigureMood, string> = {
  idle: 'idle',
  think: 'busy',
  work: 'busy',
  wait: 'wait',
  happy: 'idle',
  error: 'error',
  sleep: 'rest',
}

export interface FigurePresence {
  state: FigureMood
  /** `question`: a question mark falls beside the figure. */
  scene: 'none' | 'question'
}

export const RESTING_PRESENCE: FigurePresence = { state: 'sleep', scene: 'none' }

/** What is going on in the chat of an orbel. */
interface ChatPresenceInput {
  /** A question waits for the user's answer. */
  awaitingUser?: boolean
  failed?: boolean
  streaming?: boolean
  toolsRunning?: boolean
  hasReply?: boolean
  /** Its memory is being merged. */
  resting?: boolean
  celebrating?: boolean
}

export function presenceFromChatState(chat: ChatPresenceInput): FigurePresence {
  return { state: moodOf(chat), scene: chat.awaitingUser ? 'question' : 'none' }
}

function moodOf(chat: ChatPresenceInput): FigureMood {
  if (chat.awaitingUser) return 'wait'
  if (chat.streaming) {
    if (chat.toolsRunning) return 'work'
    return chat.hasReply ? 'idle' : 'think'
  }
  if (chat.failed) return 'error'
  if (chat.resting) return 'sleep'
  return chat.celebrating ? 'happy' : 'idle'
}
