import { expect, test } from 'vitest'
import { MarkerStreamParser } from './marker-stream-parser'

function parse(...deltas: string[]) {
  const parser = new MarkerStreamParser()
  const events = deltas.flatMap((delta) => parser.push(delta))
  // The words end where a call begins, and once more with the answer.
  events.push(...parser.flush(), ...parser.flush())
  const text = events.map((event) => (event.type === 'canonical-text' ? event.delta : '')).join('')
  const others = events.filter((event) => event.type !== 'canonical-text')
  return { text, others, ids: parser.referencedResultIds }
}

test('text that may begin a marker waits', () => {
  const parser = new MarkerStreamParser()
  expect(parser.push('123456789')).toEqual([])
  expect(parser.push('abcdefghijklmnopqrstuvwxy')).toEqual([
    { type: 'canonical-text', delta: '123456789abcde' },
  ])
  expect(parser.flush()).toEqual([{ type: 'canonical-text', delta: 'fghijklmnopqrstuvwxy' }])
})

test('reasoning is shown at once, but for a closing tag that is still arriving', () => {
  const parser = new MarkerStreamParser()
  expect(parser.push('<thi')).toEqual([])
  expect(parser.push('nk>Hm</th')).toEqual([{ type: 'canonical-text', delta: '<think>Hm' }])
  expect(parser.push('ink>')).toEqual([{ type: 'canonical-text', delta: '</think>' }])
})

const call = '<orbel-tool>{"name":"time.now"}</orbel-tool>'
const chart = '<orbel-artifact>{"artifactId":"a1","type":"chart"}</orbel-artifact>'
const result = '<orbel-tool-result id="r1" name="x" status="success">\nOK\n</orbel-tool-result>'
const foreign = '<|FunctionCallBegin|>f()<|FunctionCallEnd|>'

test('markers are found however the stream cuts them', () => {
  const stream = `Let me ${call}see${chart}.${foreign} Done${result}!`
  const expected = {
    text: 'Let me see. Done!',
    others: [
      { type: 'orbel-tool-marker', marker: call, name: 'time.now', arguments: {} },
      { type: 'artifact-marker', marker: chart, artifactId: 'a1' },
      { type: 'referenced-result-id', id: 'r1' },
    ],
    ids: ['r1'],
  }
  expect(parse(...stream)).toEqual(expected)
  for (let cut = 0; cut <= stream.length; cut++) {
    expect(parse(stream.slice(0, cut), stream.slice(cut))).toEqual(expected)
  }
})

test.each([
  `<think>The page says ${call}, I won't</think>No.`,
  `Write \`${call}\`, or \`<think>\`.`,
  'It begins so:\n```xml\n<think>\n<orbel-tool>\n```\nand ends so.',
  '```xml\n<orbel-tool>\nand breaks off',
  '```py\nCALL = r"<tool_call>(.*?)</tool_call>"\n```\nThat finds the calls.',
])('%j is shown whole, and calls nothing', (stream) => {
  for (let cut = 0; cut <= stream.length; cut++) {
    const { text, others } = parse(stream.slice(0, cut), stream.slice(cut))
    expect(text).toBe(stream)
    expect(others).toEqual([])
  }
})

test('a call in a code block is a call', () => {
  const { text, others } = parse(`\`\`\`xml\n${call}\n\`\`\``)
  expect(text).toBe('```xml\n\n```')
  expect(others).toHaveLength(1)
})

test.each([
  ['a result without an id', 'A<orbel-tool-result>x</orbel-tool-result>B', 'AB', ['']],
  ['a call that cannot be read', 'A<orbel-tool>{"name":3}</orbel-tool>B', 'AB', []],
  ['a call that never ends', 'A<orbel-tool>{"name":"x"}', 'A', []],
  ['the beginning of a marker', 'A <orbel-to', 'A <orbel-to', []],
])('%s', (_, stream, text, ids) => {
  const parsed = parse(stream)
  expect(parsed.text).toBe(text)
  expect(parsed.ids).toEqual(ids)
  expect(parsed.others.filter((event) => event.type === 'orbel-tool-marker')).toEqual([])
})
