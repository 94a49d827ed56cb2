import { type CompletionRequest, textOf } from '../completion'
import { readScene } from './scene'

const TITLE_LENGTH = 24

/** The app also asks models for chat titles and summaries; these can be made without understanding. */
export function answerSideTask(request: CompletionRequest): string | undefined {
  const [system] = request.messages
  const task = system?.role === 'system' ? textOf(system) : ''
  const { text } = readScene(request)
  if (task.includes('chat title')) {
    const line = text.split('\n')[0]?.trim() ?? ''
    return line.length > TITLE_LENGTH ? `${line.slice(0, TITLE_LENGTH).trim()}…` : line
  }
  if (task.startsWith('Summarize the earlier part')) {
    return text.replace(/\s+/g, ' ').slice(0, 1200)
  }
  return undefined
}
