import { onTestFinished } from 'vitest'
import { createCloudSession } from '@/api/chat/cloud-sessions'
import { submitCloudTurn } from '@/api/chat/cloud-turns'
import type { CloudAuth } from '@/api/http/client-headers'
import { streamCloudTurnEvents } from '@/api/turn-events/stream'
import type { EngineTurnEvent } from '@/api/turn-events/turn-events'
import { startTestEndpoint } from '../model/test-endpoint'
import type { Settings } from '../settings'
import { signInTo, startTestServer } from '../test-server'

/** The events of a turn until one that fits, else until its end. */
export function followTurn(
  auth: CloudAuth,
  turnId: string,
  { afterSeq = 0, until = (_: EngineTurnEvent): boolean => false } = {},
): Promise<EngineTurnEvent[]> {
  return new Promise((resolve, reject) => {
    const events: EngineTurnEvent[] = []
    const unsubscribe = streamCloudTurnEvents(
      auth,
      turnId,
      afterSeq,
      (event) => {
        events.push(event)
        if (event.type !== 'done' && event.type !== 'error' && !until(event)) return
        resolve(events)
        queueMicrotask(() => unsubscribe())
      },
      reject,
    )
  })
}

/** Signs in to a server of the test's own whose agents ask the endpoint for their words. */
export async function signInWithEndpoint(settings: Partial<Settings> = {}) {
  const endpoint = await startTestEndpoint()
  onTestFinished(() => endpoint.stop())
  const model = { url: endpoint.url, key: '', name: 'model' }
  const server = await startTestServer({ model, ...settings })
  onTestFinished(() => server.stop())
  return { endpoint, device: await signInTo(server) }
}

/** Sends a message in a new chat. */
export async function say(auth: CloudAuth, text: string) {
  const { id } = await createCloudSession(auth)
  return { chatId: id, turn: await submitCloudTurn(auth, id, text) }
}

/** Sends a message in a new chat and waits for the whole reply. */
export async function converse(auth: CloudAuth, text: string) {
  const { chatId, turn } = await say(auth, text)
  return { chatId, turn, events: await followTurn(auth, turn.turnId) }
}
