import { expect, test } from 'vitest'
import {
  mergeToolCallChunks,
  type ToolCallChunks,
  toolChunksToOpenAiCalls,
} from './tool-call-chunks'

test('pieces of calls are put together; incomplete calls are left out', () => {
  const chunks: ToolCallChunks = new Map()
  for (const fragment of [
    { index: 1, id: 'b', name: 'file', arguments: '{"a' },
    { index: 1, name: '_write', arguments: '":1}' },
    { index: 0, id: 'a', name: 'time.now' },
    { index: 2, id: 'c', arguments: '{}' },
    { index: 3, id: 'd', name: 'x', arguments: '{"old"' },
    { index: 3, arguments: '{"new":1}', argumentsSnapshot: true },
  ]) {
    mergeToolCallChunks(chunks, fragment)
  }
  expect(toolChunksToOpenAiCalls(chunks).map(({ id, function: call }) => [id, call])).toEqual([
    ['a', { name: 'time.now', arguments: '{}' }],
    ['b', { name: '_write', arguments: '{"a":1}' }],
    ['d', { name: 'x', arguments: '{"new":1}' }],
  ])
})
