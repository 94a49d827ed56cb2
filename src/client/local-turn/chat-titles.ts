import { turnFailureMessage } from '@/api/model-errors/model-error-messages'
import { titleInAnswer } from '@/engine/reply/plain-line'
import { appendImagePlaceholders } from '@/foundation/models/image-replay'
import type { MessageImage } from '@/foundation/records/chat-records'
import { cutText } from '@/foundation/values/cut-text'
import { ModelCallError } from '../model-call/model-call-error'
import { askModelAside } from '../model-call/side-question'
import type { HarnessEvent } from './diagnostic-events'
import type { TurnClient } from './turn-client'

const TITLE_PROMPT =
  "Summarize the user's intent into a short and concise chat title. Output ONLY the title, no quotes or prefix."

export interface ChatTitleMembers {
  _generateSessionTitleInBackground(sessionId: string, text: string, images?: MessageImage[]): void
  _runSessionTitleGeneration(sessionId: string, text: string): Promise<void>
}

function describeFailure(error: unknown): string {
  if (error instanceof ModelCallError) return turnFailureMessage(error.message, error.context)
  return error instanceof Error ? error.message : 'Title generation failed.'
}

export function chatTitleMembers(
  client: Pick<
    TurnClient,
    | 'authState'
    | '_appendHarnessEvent'
    | '_buildLlmMetadata'
    | '_canUseOnlineSummaryScene'
    | '_llmApiKey'
    | '_loadChatSettings'
    | '_notifySessionUpdated'
    | '_persistSessions'
    | '_sessions'
    | '_syncLlmSessionTitle'
    | '_toSessionDetail'
  >,
): ChatTitleMembers {
  /** What the model calls the conversation; an empty text when it found nothing. */
  async function askForTitle(sessionId: string, text: string): Promise<string> {
    const answer = await askModelAside(client, {
      source: [sessionId],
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

  function adoptTitle(sessionId: string, title: string): void {
    const session = client._sessions.get(sessionId)
    if (!session) return
    session.title = title
    session.updatedAt = new Date().toISOString()
    client._persistSessions()
    client._notifySessionUpdated(client._toSessionDetail(session))
    client._syncLlmSessionTitle(sessionId, title)
  }

  async function runSessionTitleGeneration(sessionId: string, text: string): Promise<void> {
    const startedAt = performance.now()
    const isWanted = client._loadChatSettings().generateTitles && client._canUseOnlineSummaryScene()
    if (!isWanted || !client._sessions.has(sessionId)) return
    const note = (event: HarnessEvent) =>
      client._appendHarnessEvent(sessionId, {
        phase: 'generate-title',
        modelId: 'auto',
        ...event,
      })
    const noteEnd = (event: HarnessEvent) =>
      note({ ...event, durationMs: Math.round(performance.now() - startedAt) })

    const request = {
      route: 'online-summary',
      modelId: 'auto',
      scene: 'summary',
      purpose: 'summary',
      userMessagePreview: cutText(text, 200),
    }
    await note({
      event: 'title-generation-start',
      summary: 'Generating session title (online-summary)',
      debugContent: JSON.stringify(request, null, 2),
    })
    try {
      const title = await askForTitle(sessionId, text)
      if (title) {
        adoptTitle(sessionId, title)
        const summary = `Title set to "${title}"`
        await noteEnd({ event: 'title-generation-complete', summary, content: title })
      } else {
        await noteEnd({
          event: 'title-generation-error',
          level: 'warn',
          error: 'Model returned an empty title.',
          summary: 'Title generation returned empty output',
        })
      }
    } catch (failure) {
      const error = describeFailure(failure)
      await noteEnd({ event: 'title-generation-error', level: 'error', error, summary: error })
    }
  }

  return {
    _generateSessionTitleInBackground(sessionId, text, images) {
      runSessionTitleGeneration(sessionId, appendImagePlaceholders(text, images)).catch((error) =>
        console.warn('[title] Failed to generate session title:', error),
      )
    },

    _runSessionTitleGeneration: runSessionTitleGeneration,
  }
}
