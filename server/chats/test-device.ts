import { createCloudSession } from '@/api/chat/cloud-sessions'
import { submitCloudTurn } from '@/api/chat/cloud-turns'
import type { CloudAuth } from '@/api/http/client-headers'
import { streamCloudTurnEvents } from '@/api/turn-events/stream'
import type { EngineTurnEvent } from '@/api/turn-events/turn-events'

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
