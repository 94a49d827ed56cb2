import { buildLlmRequestMetadata } from '@/engine/llm/llm-request-tags'
import { createLlmSession, serverSessionTitle, updateLlmSession } from '@/engine/llm/llm-sessions'
import { APP_VERSION } from '@/foundation/build-config'
import type { JsonObject } from '@/foundation/values/json-values'
import { platformName } from '@/platform/platform-name'
import type { TurnClient } from '../local-turn/turn-client'

/** The server's record of a local chat, to which it books the chat's model calls. */
export interface LlmSessionMembers {
  /** Makes the record when the chat has none yet; nothing when that fails. */
  _ensureLlmSession(sessionId: string): Promise<string | undefined>
  _buildLlmMetadata(
    sessionId: string,
    streamId?: string,
    messageId?: string,
  ): Promise<JsonObject | undefined>
  _syncLlmSessionTitle(sessionId: string, title: string): void
}

export function llmSessionMembers(
  client: Pick<
    TurnClient,
    'authState' | '_getAccountAuth' | '_llmSessionInflight' | '_persistSessions' | '_sessions'
  >,
): LlmSessionMembers {
  /** Only a server that the sign-in named keeps records of local chats. */
  const recordKeeper = () => (client.authState.webUrl ? client._getAccountAuth() : null)

  async function createRecord(sessionId: string, title: string): Promise<string | undefined> {
    const auth = recordKeeper()
    if (!auth) return undefined
    try {
      const { id } = await createLlmSession({ ...auth, title })
      const session = client._sessions.get(sessionId)
      if (!session) return undefined
      session.llmSessionId = id
      client._persistSessions()
      return id
    } catch (error) {
      console.warn('[mobile] create LLM session failed:', error)
      return undefined
    }
  }

  async function ensureLlmSession(sessionId: string): Promise<string | undefined> {
    const session = client._sessions.get(sessionId)
    if (!session || !recordKeeper()) return undefined
    if (session.llmSessionId) return session.llmSessionId
    const inflight = client._llmSessionInflight
    const creation =
      inflight.get(sessionId) ??
      createRecord(sessionId, session.title).finally(() => inflight.delete(sessionId))
    inflight.set(sessionId, creation)
    return creation
  }

  async function buildLlmMetadata(sessionId: string, streamId?: string, messageId?: string) {
    return buildLlmRequestMetadata({
      llmSessionId: await ensureLlmSession(sessionId),
      llmSessionTitle: client._sessions.get(sessionId)?.title,
      streamId,
      messageId,
      client: platformName === 'ios' ? 'ios' : 'android',
      appVersion: APP_VERSION,
    })
  }

  function syncLlmSessionTitle(sessionId: string, title: string): void {
    const auth = recordKeeper()
    const llmSessionId = client._sessions.get(sessionId)?.llmSessionId
    if (!auth || !llmSessionId || !serverSessionTitle(title)) return
    updateLlmSession({ ...auth, llmSessionId, title }).catch((error) =>
      console.warn('[mobile] sync LLM session title failed:', error),
    )
  }

  return {
    _ensureLlmSession: ensureLlmSession,
    _buildLlmMetadata: buildLlmMetadata,
    _syncLlmSessionTitle: syncLlmSessionTitle,
  }
}
