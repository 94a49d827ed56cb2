import type { FreeChatInsert } from '@/client/turns/send-chat'
import { isFreeChat } from '@/talk/message/display-rules'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { shownChat } from '../state/chat-screen-state'

const ENDING_CHECK_MS = 300
const ENDING_LIMIT_MS = 15_000
const INTERRUPT_CHECK_DELAY_MS = 400

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/**
 * The reply waits for an answer that it could also do without. Questions of earlier replies may still
 * be answered, but hold up nothing.
 */
function waitsForDeferrableAnswer(core: ChatScreenCore, sessionId: string): boolean {
  const isDeferrable = (question: { deferrable?: boolean }) => question.deferrable
  const chat = shownChat(core.store.get())
  const { requests } = core.client.pendingQuestions.get()
  const asked = requests.filter((request) => request.sessionId === sessionId)
  const atMessages = chat?.id === sessionId ? chat.messages : []
  return (
    asked.some(isDeferrable) ||
    atMessages.some(
      ({ turnOutcome, interactions }) =>
        !turnOutcome &&
        interactions?.some((question) => question.status === 'pending' && question.deferrable),
    )
  )
}

/**
 * Whether a reply runs on in the chat. One that only waits for an answer is told to do without. That
 * one, and one that the user has stopped, are given the time to end.
 */
export async function isStillBusy(core: ChatScreenCore, sessionId: string): Promise<boolean> {
  const { client, store } = core
  const isBusy = () => client.isSessionTurnActive(sessionId)
  if (!isBusy()) return false
  // In a free chat, the next message shows at once and waits there.
  const isStopped =
    store.get().runningTurns[sessionId]?.isStopped &&
    !isFreeChat(client.getSessionSync(sessionId), client.chatSettings.get())
  const isPutOff = client.isCloudChatSession(sessionId) && waitsForDeferrableAnswer(core, sessionId)
  if (isPutOff) await client.deferCloudAskUser(sessionId).catch(() => undefined)
  if (isPutOff || isStopped) {
    const end = Date.now() + ENDING_LIMIT_MS
    while (isBusy() && Date.now() < end) await pause(ENDING_CHECK_MS)
  }
  return isBusy()
}

/** Adds a message to a free chat whose reply runs; that reply ends early when the message asks so. */
export async function insertWhileReplying(
  core: ChatScreenCore,
  message: FreeChatInsert,
): Promise<void> {
  const { client } = core
  const { sessionId, content } = message
  core.takeOver(await client.insertFreeChatMessage(message))
  const interruptIfAsked = async () => {
    await pause(INTERRUPT_CHECK_DELAY_MS)
    const input = { sessionId, newUserMessage: content }
    const { action, source, streamId } = await client.evaluateFreeChatInterrupt(input)
    if (action !== 'interrupt' || !streamId) return
    // What the user told to stop must not begin again, as a reply does that only made way.
    if (source === 'strong-signal') await client.stopChat({ sessionId, streamId })
    else core.takeOver(await client.discardFreeChatInFlight({ sessionId, streamId }))
  }
  void interruptIfAsked().catch(() => undefined)
}
