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
  if (task.startsWith('Answer for a small program')) {
    return readScene(request).isChinese
      ? '内置脚本对此无话可说；换成真正的模型后，这里会是它的回答。'
      : 'The built-in script has nothing to say about this. With a real model, its answer stands here.'
  }
  return undefined
}
