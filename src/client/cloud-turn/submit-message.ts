import { getDeviceInfo, toClientContext } from '@/api/account/device-identity'
import type { CloudTurnSubmitResult } from '@/api/chat/cloud-chat-records'
import { type CloudTurnOptions, submitCloudTurn } from '@/api/chat/cloud-turns'
import type { CloudAuth } from '@/api/http/client-headers'
import { untilAborted } from '@/foundation/async/until-aborted'
import { APP_VERSION } from '@/foundation/build-config'
import { stopTurn } from './turn-stops'

export interface OutgoingMessage extends Omit<CloudTurnOptions, 'signal' | 'clientContext'> {
  auth: CloudAuth
  serverSessionId: string
  text: string
}

const LATE_ANSWER_MS = 5000

/**
 * Ends as soon as the signal fires. The request itself may run on for a while: the server may have
 * the message by then, and the turn that it begins must be stopped.
 */
export async function submitMessage(
  { auth, serverSessionId, text, ...options }: OutgoingMessage,
  signal: AbortSignal,
): Promise<CloudTurnSubmitResult> {
  const request = new AbortController()
  const submission = submitCloudTurn(auth, serverSessionId, text, {
    ...options,
    clientContext: toClientContext(getDeviceInfo(APP_VERSION)),
    signal: request.signal,
  })
  try {
    return await untilAborted(submission, signal)
  } catch (error) {
    if (signal.aborted) {
      submission.then(({ turnId }) => stopTurn(auth, turnId)).catch(() => undefined)
      setTimeout(() => request.abort(), LATE_ANSWER_MS)
    }
    throw error
  }
}
