import { expect, test } from 'vitest'
import { readMcpReply } from './mcp-replies'

const JSON_TYPE = 'application/json; charset=utf-8'
const STREAM = 'text/event-stream'

test.each([
  ['a JSON reply', JSON_TYPE, '{"result":{"a":1}}', { a: 1 }],
  ['a reply without a result', JSON_TYPE, '{"a":1}', { a: 1 }],
  ['an empty result', JSON_TYPE, '{"result":null}', null],
  [
    'the first readable line of a stream',
    STREAM,
    'data: {x\r\ndata: {"result":2}\n\ndata: {"result":3}',
    2,
  ],
  ['a stream without a reply', STREAM, 'event: ping\n\n', null],
  ['a stream that calls itself JSON', JSON_TYPE, 'event: message\ndata: {"result":2}\n\n', 2],
])('%s', (_, type, body, result) => {
  expect(readMcpReply(type, body)).toEqual(result)
})

test.each([
  [STREAM, 'data: {"error":{"message":"No such tool"}}', 'MCP error: No such tool'],
  [JSON_TYPE, '{"error":{"code":3}}', 'MCP error: {"code":3}'],
  [JSON_TYPE, '<html>', 'not valid JSON'],
])('a failure in %s: %s', (type, body, message) => {
  expect(() => readMcpReply(type, body)).toThrow(message)
})
