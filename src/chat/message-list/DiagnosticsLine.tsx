import type { SessionDetail, SessionStorageDiagnostics } from '@/client/chats/session-records'
import { useLoad } from '@/foundation/async/use-load'
import type { ChatScreenCore } from '../state/chat-screen-core'

interface DiagnosticsLineProps {
  core: ChatScreenCore
  chat: SessionDetail
}

const ID_LETTERS = 8

/** For developers: names the chat, and copies what is needed to look into it. */
export function DiagnosticsLine({ core: { client }, chat }: DiagnosticsLineProps) {
  const { data: config } = useLoad('environment', client.getEnvConfig)
  if (!config?.isDev) return null
  const { id, llmSessionId } = chat
  const shortId = (name: string, value = '') => `${name}: ${value.slice(0, ID_LETTERS)}…`
  const copy = async () => {
    const text = chatDiagnosticsText(chat, client.getSessionStorageDiagnostics())
    await navigator.clipboard.writeText(text).catch(() => undefined)
  }
  return (
    <button type="button" className="m-chat-diagnostics" onClick={() => void copy()}>
      {[
        shortId('sessionId', id),
        ...(llmSessionId ? [shortId('llmSessionId', llmSessionId)] : []),
        'tap to copy',
      ].join(' · ')}
    </button>
  )
}

function chatDiagnosticsText(
  { id, llmSessionId, serverSessionId }: SessionDetail,
  storage: SessionStorageDiagnostics,
): string {
  const facts = {
    sessionId: id,
    llmSessionId,
    serverSessionId,
    persistBytes: storage.lastPersistBytes,
    persistError: storage.lastPersistError,
    loadError: storage.lastLoadError,
    recoveredFromServer: storage.lastRecoveredCount || null,
  }
  return Object.entries(facts)
    .filter(([, value]) => value !== null && value !== undefined && value !== '')
    .map(([name, value]) => `${name}: ${value}`)
    .join('\n')
}
