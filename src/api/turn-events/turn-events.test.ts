/*
 * Pins down what normalizeEngineTurnEvent accepts, what it fills in and what it refuses, and which
 * types end a turn. The first table gives each raw event with its full normalized form, the second
 * lists values that must give null.
 */
import { expect, test } from 'vitest'
import { isTerminalEngineTurnEvent, normalizeEngineTurnEvent } from './turn-events'

/**
 * Ids that the source does not name come out as empty texts, so each row spreads these and
 * overrides what it expects to be filled.
 */
const noIds = { turnId: '', streamId: '', sessionId: '', messageId: '' }
const tool = { id: 't1', toolName: 'kb.read', status: 'running' }
const artifact = { id: 'a1', path: 'a.md', ref: 'r1' }
const wholeArtifact = {
  ...artifact,
  mimeType: 'application/octet-stream',
  bytes: 0,
  source: 'unknown',
  createdAt: '',
  updatedAt: '',
}

// The odd outcome falls back to "complete", and the unknown latency is not copied. A lone streamId
// also fills turnId, but not for "ask-user-resolved". A question without either takes its
// request's id as turnId and leaves streamId empty.
test.each([
  [{ type: 'completed' }, { ...noIds, type: 'done', turnOutcome: 'complete' }],
  [
    { type: 'turn-complete', turnOutcome: 'odd', latency: {}, desktopEnv: 'off', seq: 4 },
    { ...noIds, type: 'done', turnOutcome: 'complete', seq: 4 },
  ],
  [
    { type: 'session-preparing', streamId: 's1' },
    { ...noIds, type: 'session-preparing', turnId: 's1', streamId: 's1' },
  ],
  [
    { type: 'delta', delta: '', toolExecutions: [tool, { ...tool, toolName: '' }] },
    { ...noIds, type: 'delta', delta: '', toolExecutions: [tool] },
  ],
  [
    { type: 'assistant-chunk', messageId: 'm2', previousMessageId: 'm1' },
    {
      ...noIds,
      type: 'assistant-chunk',
      messageId: 'm2',
      previousMessageId: 'm1',
      chunkIndex: 0,
      sealedContent: '',
    },
  ],
  [
    { type: 'tool-input', tool: { ...tool, result: 'secret', summary: 3 }, inputChars: 9 },
    { ...noIds, type: 'tool-input', tool: { ...tool, preparing: true }, inputChars: 9 },
  ],
  [
    { type: 'artifact-upsert', artifact },
    { ...noIds, type: 'artifact-upsert', artifact: wholeArtifact },
  ],
  [
    { type: 'ask-user', request: { id: 'r1', questions: [] } },
    { ...noIds, type: 'ask-user', turnId: 'r1', request: { id: 'r1', questions: [] } },
  ],
  [
    { type: 'ask-user-resolved', requestId: 'r1', streamId: 's1' },
    { ...noIds, type: 'ask-user-resolved', requestId: 'r1', streamId: 's1' },
  ],
  [
    { type: 'error', code: 'QUOTA', details: [] },
    { ...noIds, type: 'error', error: 'Turn failed.', code: 'QUOTA' },
  ],
])('%j is taken in', (raw, event) => {
  // toEqual treats undefined keys as absent, so the rows leave out optional fields that were not
  // given.
  expect(normalizeEngineTurnEvent(raw)).toEqual(event)
})

// Each object lacks one thing its type needs: "session-preparing" has a message but neither turn
// nor stream, and the chunk does not name the previous message.
test.each([
  null,
  'delta',
  { type: 'news' },
  { type: 'session-preparing', messageId: 'm1' },
  { type: 'delta' },
  { type: 'content-snapshot', content: null },
  { type: 'assistant-chunk', messageId: 'm2' },
  { type: 'tool-start', tool: { ...tool, status: 'odd' } },
  { type: 'artifact-delete', artifact: { ...artifact, ref: '' } },
  { type: 'inline-artifact', artifact },
  { type: 'ask-user', request: { questions: [] } },
  { type: 'ask-user-resolved' },
])('%j is passed over', (raw) => {
  expect(normalizeEngineTurnEvent(raw)).toBeNull()
})

test('a turn ends with done or an error', () => {
  // A missing event counts as not the last one. The index that map passes along is ignored.
  expect(
    [{ type: 'done' }, { type: 'error' }, { type: 'delta' }, null].map(isTerminalEngineTurnEvent),
  ).toEqual([true, true, false, false])
})
