/*
 * Follows an event through normalizeEngineTurnEvent, classifyEngineTurnEvent and
 * mapEngineHostActionToUiStream, and checks what reaches the screens under the host's ids. A
 * second test looks at the action between the last two steps.
 */
import { expect, test } from 'vitest'
import { normalizeEngineTurnEvent } from './turn-events'
import { classifyEngineTurnEvent, mapEngineHostActionToUiStream } from './turn-host-actions'

/**
 * The empty turnId must not appear in the results: the expected ids have no such key, and toEqual
 * would notice an empty text.
 */
const host = { sessionId: 'chat', messageId: 'shown', streamId: 'stream', turnId: '' }
const ids = { sessionId: 'chat', messageId: 'shown', streamId: 'stream' }
const tool = { id: 't1', toolName: 'kb.read', status: 'success' }

// "response-started" needs a turnId to be accepted at all, yet the result does not show it. A
// chunk's own messageId, m2, wins over the host's "shown".
test.each([
  [
    { type: 'response-started', turnId: 't' },
    { ...ids, type: 'response-started' },
  ],
  [
    { type: 'delta', delta: 'Hi' },
    { ...ids, type: 'delta', delta: 'Hi' },
  ],
  [
    { type: 'assistant-chunk', messageId: 'm2', previousMessageId: 'm1', sealedContent: 'Hi' },
    {
      ...ids,
      type: 'assistant-chunk',
      messageId: 'm2',
      previousMessageId: 'm1',
      chunkIndex: 0,
      content: 'Hi',
    },
  ],
  [
    { type: 'tool-complete', tool },
    { ...ids, type: 'tool-complete', tool },
  ],
  [
    { type: 'done', turnOutcome: 'stopped', content: 'Hi', consumedCredits: 2, modelId: 'm' },
    { ...ids, type: 'done', turnOutcome: 'stopped', consumedCredits: 2, modelId: 'm' },
  ],
  [
    { type: 'error', error: 'Oh', code: 'QUOTA' },
    { ...ids, type: 'error', error: 'Oh' },
  ],
  [{ type: 'ask-user', request: { id: 'r' } }, null],
  [{ type: 'inline-artifact', artifact: {}, marker: 'm' }, null],
])('the screens hear of %j under the ids of the host', (raw, expected) => {
  const action = classifyEngineTurnEvent(normalizeEngineTurnEvent(raw)!)
  expect(mapEngineHostActionToUiStream(action, host)).toEqual(expected)
})

test('an error keeps its code for the host', () => {
  const event = normalizeEngineTurnEvent({ type: 'error', error: 'Oh', code: 'QUOTA' })!
  // The code stays on the action, while the error row above expects none for the screens.
  expect(classifyEngineTurnEvent(event)).toMatchObject({ action: 'turn-error', code: 'QUOTA' })
})
