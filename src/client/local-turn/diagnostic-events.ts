export type HarnessEvent = Record<string, unknown> & { level?: 'info' | 'warn' | 'error' }

import { notBuilt } from '../not-built'

export interface DiagnosticEventMembers {
  _ensureDiagnosticLog(): Promise<void>
  _appendHarnessEvent(sessionId: string, event: HarnessEvent): Promise<void>
  _runCanonicalAudit(
    sessionId: string,
    messageId: string,
    content: string,
    referencedResultIds: string[],
    modelId: string,
  ): Promise<void>
}

export function diagnosticEventMembers(): DiagnosticEventMembers {
  return notBuilt<DiagnosticEventMembers>(
    '_ensureDiagnosticLog',
    '_appendHarnessEvent',
    '_runCanonicalAudit',
  )
}
