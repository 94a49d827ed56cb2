import {
  type AuditedReply,
  buildProtocolLeakEntries,
  type DiagnosticEntry,
} from '@/engine/diagnostics/diagnostic-entries'
import type { TurnClient } from './turn-client'

export type HarnessEvent = Omit<DiagnosticEntry, 'timestamp' | 'sessionId' | 'level'> &
  Partial<Pick<DiagnosticEntry, 'level'>>

export interface DiagnosticEventMembers {
  _ensureDiagnosticLog(): Promise<void>
  _appendHarnessEvent(sessionId: string, event: HarnessEvent): Promise<void>
  /** Notes it when the model wrote tool markup of its own into a reply. */
  _runCanonicalAudit(reply: Omit<AuditedReply, 'knownToolExecutionIds'>): Promise<void>
}

export function diagnosticEventMembers(
  client: Pick<TurnClient, 'diagnosticLog' | 'diagnosticLogReady' | '_sessions'>,
): DiagnosticEventMembers {
  function ensureDiagnosticLog(): Promise<void> {
    client.diagnosticLogReady ??= client.diagnosticLog.initialise()
    return client.diagnosticLogReady
  }

  async function append(entry: DiagnosticEntry): Promise<void> {
    await ensureDiagnosticLog()
    await client.diagnosticLog.append(`chats/${entry.sessionId}`, 'chat', entry)
  }

  return {
    _ensureDiagnosticLog: ensureDiagnosticLog,

    _appendHarnessEvent: (sessionId, event) =>
      append({ timestamp: new Date().toISOString(), sessionId, level: 'info', ...event }),

    async _runCanonicalAudit(reply) {
      const messages = client._sessions.get(reply.sessionId)?.messages ?? []
      const knownToolExecutionIds = messages.flatMap(({ toolExecutions = [] }) =>
        toolExecutions.map((tool) => tool.id),
      )
      for (const entry of buildProtocolLeakEntries({ ...reply, knownToolExecutionIds })) {
        await append(entry)
      }
    },
  }
}
