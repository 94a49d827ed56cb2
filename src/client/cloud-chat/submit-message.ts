import { getDeviceInfo, toClientContext } from '@/api/account/device-identity'
import type { CloudTurnSubmitResult } from '@/api/chat/cloud-chat-records'
import { type CloudTurnOptions, cancelCloudTurn, submitCloudTurn } from '@/api/chat/cloud-turns'
import type { CloudAuth } from '@/api/http/client-headers'
import { APP_VERSION } from '@/foundation/build-config'
import { untilAborted } from '@/vault/sync/until-aborted'

export interface OutgoingMessage extends Omit<CloudTurnOptions, 'signal' | 'clientContext'> {
  auth: CloudAuth
  serverSessionId: string
  text: string
}

/** Ends as soon as the signal fires. A turn that the server begins all the same is stopped. */
export async function submitMessage(
  { auth, serverSessionId, text, ...options }: OutgoingMessage,
  signal: AbortSignal,
): Promise<CloudTurnSubmitResult> {
  const submission = submitCloudTurn(auth, serverSessionId, text, {
    ...options,
    clientContext: toClientContext(getDeviceInfo(APP_VERSION)),
    signal,
  })
  try {
    return await untilAborted(submission, signal)
  } catch (error) {
    // A phone's own requests run on after an abort.
    if (signal.aborted) {
      submission.then(({ turnId }) => stopTurn(auth, turnId)).catch(() => undefined)
    }
    throw error
  }
}

export const stopTurn = (auth: CloudAuth, turnId: string) =>
  cancelCloudTurn(auth, turnId).catch(() => undefined)
