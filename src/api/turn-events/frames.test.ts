/*
 * Checks the two steps from received text to raw events: splitFrames cuts the text at blank lines,
 * and parseTurnEventFrame reads one frame.
 */
import { expect, it } from 'vitest'
import { parseTurnEventFrame, splitFrames } from './frames'

it('cuts frames at blank lines of any kind', () => {
  // The four separators mix both line ends. The single break between e and f does not cut, so both
  // stay in the unfinished rest.
  expect(splitFrames('a\n\nb\r\n\r\nc\r\n\nd\n\r\ne\nf')).toEqual({
    complete: ['a', 'b', 'c', 'd'],
    last: 'e\nf',
  })
})

const delta = { type: 'delta', seq: 5 }
const json = JSON.stringify(delta)

// With two whole events the joined lines are not valid JSON, so each line is read alone.
it.each([
  ['an event', `data: ${json}`, [delta]],
  ['an event between comments and other fields', `: hi\r\nid: 5\r\ndata:${json}\r\n`, [delta]],
  ['a type given by the event name', 'event: delta\ndata: {"seq":5}', [delta]],
  ['JSON spread over two lines', 'data: {"type":"delta",\ndata: "seq":5}', [delta]],
  ['two whole events', `data: ${json}\ndata: ${json}`, [delta, delta]],
  ['the end as event name of a record', 'event: complete\ndata: {}', [{ type: 'complete' }]],
  ['the end as event name alone', 'event: done', 'turn-over'],
  ['the end as a bare word', 'data: [DONE]', 'turn-over'],
  ['a comment', ': keep-alive', []],
  ['no JSON', 'data: hello', []],
  ['JSON that is no record', 'event: delta\ndata: [1]', []],
  ['a record without a type', 'data: {"seq":5}', []],
])('reads %s', (_, frame, expected) => {
  expect(parseTurnEventFrame(frame)).toEqual(expected)
})
