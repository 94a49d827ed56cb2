import type { Context } from 'hono'
import { streamSSE } from 'hono/streaming'
import { ApiError } from '../core/api-error'
import { readBody } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import { collectCompletion } from './collected-completion'
import { type CompletionRequest, ModelError } from './completion'
import { creditsFor } from './credits'
import { registerLlmSessions } from './llm-sessions'

const UNEXPECTED = "The model failed. The server's console says more."

/** The chat-completions proxy for local chats, and the records of those chats. */
export function registerModel(core: ServerCore): void {
  const { open, accounts, model } = core
  registerLlmSessions(core)

  open.post('/api/llm/v1/chat/completions', async (c) => {
    const secret = c.req.header('authorization')?.replace(/^Bearer\s+/i, '')
    const { account } = accounts.authenticateModelCall(secret)
    const request = readRequest(await readBody(c))
    const { signal } = c.req.raw

    try {
      const chunks = await model.complete(request, signal)
      const charge = (text: string) => {
        if (account.mode === 'proxy') accounts.spendCredits(account, creditsFor(request, text))
      }
      if (!request.stream) {
        const completion = await collectCompletion(chunks)
        charge(completion.choices[0].message.content ?? '')
        return c.json(completion)
      }
      return streamSSE(c, async (stream) => {
        let text = ''
        try {
          for await (const chunk of chunks) {
            text += chunk.choices[0]?.delta.content ?? ''
            await stream.writeSSE({ data: JSON.stringify(chunk) })
          }
          await stream.writeSSE({ data: '[DONE]' })
        } catch (error) {
          if (!signal.aborted) await stream.writeSSE({ data: JSON.stringify(errorBody(error)) })
        }
        charge(text)
      })
    } catch (error) {
      if (error instanceof ModelError) return refuse(c, error)
      throw error
    }
  })
}

function readRequest(body: Record<string, unknown>): CompletionRequest {
  if (Array.isArray(body.messages) && body.messages.length > 0) return body as CompletionRequest
  throw new ApiError(400, '"messages" is missing')
}

function errorBody(error: unknown) {
  if (!(error instanceof ModelError)) console.error(error)
  const { message, code } =
    error instanceof ModelError ? error : { message: UNEXPECTED, code: undefined }
  return { error: { message, code } }
}

function refuse(c: Context, error: ModelError): Response {
  if (error.code) c.header('X-Orbel-Error-Code', error.code)
  return c.json(errorBody(error), error.status as 500)
}
