import { type CloudAuth, cloudJsonHeaders } from '@/api/http/client-headers'
import { nativeFetch } from '@/api/http/native-http'
import { joinServerUrl } from '@/api/http/server-url'
import { ownTitle } from '@/foundation/records/own-title'
import { cutText } from '@/foundation/values/cut-text'

/** The server's record of a local chat, to which the proxy books the chat's model calls. */
export interface LlmSession {
  id: string
}

const MAX_TITLE_LENGTH = 200

/** The title as the server keeps it; nothing while the chat has none of its own. */
export function serverSessionTitle(title: string | null | undefined): string | undefined {
  const text = ownTitle(title)
  return text && cutText(text, MAX_TITLE_LENGTH)
}

async function sendSessionRequest(
  method: string,
  auth: CloudAuth,
  path: string,
  body: object,
  failure: string,
): Promise<unknown> {
  const response = await nativeFetch(
    joinServerUrl(auth.webUrl, `/api/client/llm-sessions${path}`),
    { method, headers: cloudJsonHeaders(auth), body: JSON.stringify(body) },
  )
  if (response.ok) return response.json()
  const text = await response.text().catch(() => '')
  throw new Error(text || `${failure} (${response.status})`)
}

export async function createLlmSession({
  title,
  ...auth
}: CloudAuth & { title?: string }): Promise<LlmSession> {
  const body = { kind: 'chat', title: serverSessionTitle(title), deviceId: auth.deviceId }
  const failure = 'Failed to create LLM session'
  return (await sendSessionRequest('POST', auth, '', body, failure)) as LlmSession
}

export async function updateLlmSession({
  llmSessionId,
  title,
  ...auth
}: CloudAuth & { llmSessionId: string; title?: string }): Promise<void> {
  const path = `/${encodeURIComponent(llmSessionId)}`
  const body = { title: serverSessionTitle(title) }
  await sendSessionRequest('PATCH', auth, path, body, 'Failed to update LLM session')
}
