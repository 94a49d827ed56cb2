import type { Context } from 'hono'
import { streamSSE } from 'hono/streaming'
import { readCompletionDelta } from '@/engine/llm/completion-delta'
import { bearerToken } from '../core/access/bearer-token'
import { inUserLanguage } from '../core/pages/language'
import { readBody } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import { collectCompletion } from './collected-completion'
import { type CompletionChunk, type CompletionRequest, ModelError, textOf } from './completion'
import { readCompletionRequest } from './completion-request'
import { creditsFor } from './credits'
import { registerLlmSessions } from './llm-session-routes'

/** The chat-completions proxy for local chats, and the records of those chats. */
export function registerModel(core: ServerCore): void {
  const { open, accounts, model } = core
  registerLlmSessions(core)

  open.post('/api/llm/v1/chat/completions', async (c) => {
    const { account } = accounts.authenticateModelCall(bearerToken(c))
    const effort = c.req.header('x-orbel-reasoning-effort')
    const request: CompletionRequest = {
      ...readCompletionRequest(await readBody(c)),
      ...(effort && { reasoning_effort: effort }),
    }
    const charge = (answer: string) => {
      const question = request.messages.findLast(({ role }) => role === 'user')
      const credits = creditsFor(question ? textOf(question) : '', answer)
      if (account.mode === 'proxy') accounts.spendCredits(account, credits)
    }
    try {
      const language = inUserLanguage(c, 'en', 'zh')
      const chunks = await model.complete(request, { signal: c.req.raw.signal, language })
      if (request.stream) return streamAnswer(c, chunks, charge)
      const completion = await collectCompletion(chunks)
      charge(completion.choices[0].message.content)
      return c.json(completion)
    } catch (error) {
      if (!(error instanceof ModelError)) throw error
      if (error.code) c.header('X-Orbel-Error-Code', error.code)
      return c.json(errorBody(error), error.status as 500)
    }
  })
}

function streamAnswer(
  c: Context,
  chunks: AsyncIterable<CompletionChunk>,
  onEnd: (answer: string) => void,
): Response {
  return streamSSE(c, async (stream) => {
    let answer = ''
    try {
      for await (const chunk of chunks) {
        answer += readCompletionDelta(chunk)?.answer ?? ''
        await stream.writeSSE({ data: JSON.stringify(chunk) })
      }
      await stream.writeSSE({ data: '[DONE]' })
    } catch (error) {
      if (!stream.aborted) await stream.writeSSE({ data: JSON.stringify(errorBody(error)) })
    }
    onEnd(answer)
  })
}

function errorBody(error: unknown) {
  if (error instanceof ModelError) return { error: { message: error.message, code: error.code } }
  console.error('The model failed:', error)
  return { error: { message: "The model failed. The server's console says more." } }
}
