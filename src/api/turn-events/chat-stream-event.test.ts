/*
 * Raw events pass through normalizeEngineTurnEvent and then toChatStreamEvent, so the rows check
 * both steps together. Each row pairs a raw event with the fields expected beside the ids, or with
 * null where the screens get nothing.
 */
import { expect, test } from 'vitest'
import { toChatStreamEvent } from './chat-stream-event'
import { normalizeEngineTurnEvent } from './turn-events'

const tool = { id: 't1', toolName: 'kb.read', status: 'success' }

test.each([
  [{ type: 'response-started' }, { type: 'response-started' }],
  [
    { type: 'delta', delta: 'Hi' },
    { type: 'delta', delta: 'Hi' },
  ],
  [
    { type: 'assistant-chunk', previousMessageId: 'm0', sealedContent: 'Hi' },
    { type: 'assistant-chunk', previousMessageId: 'm0', chunkIndex: 0, content: 'Hi' },
  ],
  [
    { type: 'tool-complete', tool },
    { type: 'tool-complete', tool },
  ],
  [
    { type: 'done', turnOutcome: 'stopped', content: 'Hi', consumedCredits: 2, modelId: 'm' },
    { type: 'done', turnOutcome: 'stopped', consumedCredits: 2, modelId: 'm' },
  ],
  [
    { type: 'error', error: 'Oh', code: 'CREDIT_BUDGET_EXCEEDED' },
    { type: 'error', error: 'Oh', streamErrorCode: 'credit_budget_exceeded' },
  ],
  [
    { type: 'error', error: '' },
    { type: 'error', error: '' },
  ],
  [{ type: 'ask-user', request: { id: 'r' } }, null],
  [{ type: 'inline-artifact', artifact: {}, marker: 'm' }, null],
])('the screens hear of %j under the id of the chat on this device', (raw, expected) => {
  // The stream gets its id from turnId, since no row names a streamId. Session "s" must not show
  // up in the result.
  const event = normalizeEngineTurnEvent({ ...raw, sessionId: 's', messageId: 'm1', turnId: 't' })!
  const ids = { sessionId: 'chat', messageId: 'm1', streamId: 't', turnId: 't' }
  // A null expectation stays null instead of turning into a bare set of ids. toEqual ignores keys
  // that are undefined, such as a delta's missing toolExecutions.
  expect(toChatStreamEvent(event, 'chat')).toEqual(expected && { ...ids, ...expected })
})
