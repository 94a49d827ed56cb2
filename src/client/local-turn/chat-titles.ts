import { turnFailureMessage } from '@/api/model-errors/messages'
import { titleInAnswer } from '@/engine/reply/plain-line'
import { cutText } from '@/foundation/values/cut-text'
import { ModelCallError } from '../model-call/model-call-error'
import { askModelAside } from '../model-call/side-question'
import type { HarnessEvent } from './chat-log'
import type { LocalParts } from './local-parts'

const TITLE_PROMPT =
  "Summarize the user's intent into a short and concise chat title. Output ONLY the title, no quotes or prefix."

type TitleParts = Pick<LocalParts, 'account' | 'settings' | 'chats' | 'llmSessions' | 'log'>

/** Has the model name a chat after its first message, where the user wants that. */
export async function nameByModel(parts: TitleParts, chatId: string, text: string): Promise<void> {
  const { account, settings, chats, llmSessions, log } = parts
  const chat = chats.get(chatId)
  if (!chat || !settings.chat().generateTitles || !account.canAskAside) return
  const { title: firstTitle } = chat
  const startedAt = performance.now()
  const record = (event: HarnessEvent) =>
    log.record(chatId, { phase: 'generate-title', modelId: 'auto', ...event })
  const recordEnd = (event: HarnessEvent) =>
    record({ ...event, durationMs: Math.round(performance.now() - startedAt) })

  const request = {
    route: 'online-summary',
    modelId: 'auto',
    scene: 'summary',
    purpose: 'summary',
    userMessagePreview: cutText(text, 200),
  }
  await record({
    event: 'title-generation-start',
    summary: 'Generating session title (online-summary)',
    debugContent: JSON.stringify(request, null, 2),
  })
  try {
    const title = await askForTitle(parts, chatId, text)
    if (chat.title !== firstTitle) {
      const summary = `The user has called the chat "${chat.title}" meanwhile`
      await recordEnd({ event: 'title-generation-complete', summary })
    } else if (title) {
      chats.change(chat, { title, updatedAt: new Date().toISOString() })
      llmSessions.rename(chatId, title)
      const summary = `Title set to "${title}"`
      await recordEnd({ event: 'title-generation-complete', summary, content: title })
    } else {
      await recordEnd({
        event: 'title-generation-error',
        level: 'warn',
        error: 'Model returned an empty title.',
        summary: 'Title generation returned empty output',
      })
    }
  } catch (failure) {
    const error = describeFailure(failure)
    await recordEnd({ event: 'title-generation-error', level: 'error', error, summary: error })
  }
}

/** What the model calls the conversation; an empty text when it found nothing. */
async function askForTitle(parts: TitleParts, chatId: string, text: string): Promise<string> {
  const answer = await askModelAside(parts, {
    source: [chatId],
    scene: 'summary',
    purpose: 'summary',
    body: {
      max_tokens: 256,
      temperature: 0.5,
      messages: [
        { role: 'system', content: TITLE_PROMPT },
        { role: 'user', content: text },
      ],
    },
  })
  return titleInAnswer(answer)
}

function describeFailure(error: unknown): string {
  if (error instanceof ModelCallError) return turnFailureMessage(error.message, error.context)
  return error instanceof Error ? error.message : 'Title generation failed.'
}
