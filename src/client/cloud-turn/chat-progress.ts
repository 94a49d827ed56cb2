import type { MobileClient } from '../mobile-client'

/** `gone`: the chat has left this device, alone or with its account. */
type ChatProgress = 'same' | 'moved-on' | 'gone'

/**
 * Notes where a chat stands before the server is asked about it. The returned function says whether
 * the chat has moved on since, so that the answer is out of date: a message was sent, a turn began
 * or ended, or another answer was taken over.
 */
export function noteChatProgress(
  client: Pick<MobileClient, 'accountEpoch' | '_cloudSubmitAborts' | '_sessions'>,
  sessionId: string,
): () => ChatProgress {
  const { accountEpoch } = client
  const session = client._sessions.get(sessionId)
  const standing = () => [
    client._cloudSubmitAborts.get(sessionId),
    session?.cloudTranscript,
    session?.activeCloudTurn?.turnId,
  ]
  const before = standing()
  return () => {
    const isThere =
      accountEpoch === client.accountEpoch && client._sessions.get(sessionId) === session
    if (!isThere) return 'gone'
    return standing().every((value, index) => value === before[index]) ? 'same' : 'moved-on'
  }
}
