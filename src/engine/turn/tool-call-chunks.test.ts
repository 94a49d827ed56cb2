import { expect, test } from 'vitest'
import {
  callForHistory,
  mergeToolCallChunks,
  readBegunArguments,
  type StreamedToolCall,
  type ToolCallFragment,
  toolChunksToOpenAiCalls,
} from './tool-call-chunks'

function collect(...fragments: ToolCallFragment[]) {
  const calls: StreamedToolCall[] = []
  const usedIds = new Set(['used'])
  for (const fragment of fragments) mergeToolCallChunks(calls, fragment, usedIds)
  return toolChunksToOpenAiCalls(calls).map(({ id, function: call }) => [
    id,
    call.name,
    call.arguments,
  ])
}

const random = expect.stringMatching(/^[\w-]{36}$/)

test.each<[string, ToolCallFragment[], unknown[]]>([
  [
    'come interleaved',
    [
      { index: 1, id: 'b', name: 'file', arguments: '{"a' },
      { index: 0, id: 'a', name: 'time.now' },
      { index: 1, name: '_write', arguments: '":1}' },
    ],
    [
      ['a', 'time.now', '{}'],
      ['b', 'file_write', '{"a":1}'],
    ],
  ],
  [
    'are not numbered',
    [
      { id: 'a', name: 'x', arguments: '{"a"' },
      { arguments: ':1}' },
      { id: 'b', name: 'x' },
      { arguments: '{}' },
    ],
    [
      ['a', 'x', '{"a":1}'],
      ['b', 'x', '{}'],
    ],
  ],
  [
    'are all numbered 0',
    [
      { index: 0, id: 'a', name: 'x', arguments: '{"a":1}' },
      { index: 0, id: 'b', name: 'y', arguments: '{' },
      { index: 0, arguments: '}' },
    ],
    [
      ['a', 'x', '{"a":1}'],
      ['b', 'y', '{}'],
    ],
  ],
  [
    'repeat their id and name with every piece',
    [
      { index: 0, id: 'a', name: 'x', arguments: '{"a"' },
      { index: 0, id: 'a', name: 'x', arguments: ':1}' },
    ],
    [['a', 'x', '{"a":1}']],
  ],
  [
    'share an id with each other or with an earlier call',
    [
      { index: 0, id: 'a', name: 'x', arguments: '{"a"' },
      { index: 1, id: 'a', name: 'x', arguments: '{"b"' },
      { index: 1, id: 'a', name: 'x', arguments: ':2}' },
      { index: 0, id: 'a', name: 'x', arguments: ':1}' },
      { index: 2, id: 'used', name: 'y' },
    ],
    [
      ['a', 'x', '{"a":1}'],
      [random, 'x', '{"b":2}'],
      [random, 'y', '{}'],
    ],
  ],
  [
    'have no id, no name, or send their arguments anew',
    [
      { index: 0, name: 'x' },
      { index: 1, id: 'b', arguments: '{}' },
      { index: 2, id: 'c', name: 'y', arguments: '{"old"' },
      { index: 2, arguments: '{"new":1}', argumentsSnapshot: true },
    ],
    [
      [random, 'x', '{}'],
      ['c', 'y', '{"new":1}'],
    ],
  ],
])('calls that %s are put together', (_, fragments, calls) => {
  expect(collect(...fragments)).toEqual(calls)
})

test.each(['{"a":', '[1]', 'null'])('a call with %s can go back to the model', (text) => {
  const call = { id: 'a', type: 'function', function: { name: 'x', arguments: text } } as const
  expect(callForHistory(call).function).toEqual({ name: 'x', arguments: '{}' })
})

test.each([
  ['{"pat', {}],
  ['{"path":"a.m', {}],
  ['{"path":"a.md","content":"Hello, \\"you', { path: 'a.md' }],
  ['{"path":"a.md"}', { path: 'a.md' }],
])('of arguments that still arrive, %s, only whole ones count', (text, known) => {
  expect(readBegunArguments(text)).toEqual(known)
})
