import { expect, test } from 'vitest'
import { findNamedToolMarkers, parseToolMarker, writeToolResultBlock } from './tool-markers'

const marker = (body: string) => `Text <orbel-tool>${body}</orbel-tool> more`

test.each([
  ['with arguments', '{"name":"a","arguments":{"b":1},"c":2}', 'a', { b: 1 }],
  [
    'with its arguments beside the name',
    '{"name":"file.read","path":"a.md"}',
    'file.read',
    { path: 'a.md' },
  ],
  [
    'with quotes and line breaks that break the JSON',
    '{"name":"file.write","arguments":{"path":"a.md","content":"say "hi"\\nand \\"bye\\""}}',
    'file.write',
    { path: 'a.md', content: 'say "hi"\nand "bye"' },
  ],
  [
    'with broken JSON around encoded content',
    '{"name":"kb.write","path":"a","encoding":"base64",,"content":"QQ\\n"}',
    'kb.write',
    { path: 'a', encoding: 'base64', content: 'QQ\\n' },
  ],
  [
    'of a program',
    '{"name": "python.run", "code": "print("a")"}',
    'python.run',
    { code: 'print("a")' },
  ],
])('a call %s', (_, body, name, args) => {
  expect(parseToolMarker(marker(body))).toEqual({ kind: 'call', call: { name, arguments: args } })
})

test.each([
  [marker('[]'), 'The tool marker is not a JSON object.'],
  [marker('{"path":"a"}'), 'The tool marker requires a name string.'],
  [marker('{"name":"a","arguments":[]}'), 'The tool arguments must be a JSON object.'],
  [marker('{"name":"file.read",'), 'The tool marker contains invalid JSON.'],
  [marker('{"name":"file.write","content":"a",,}'), 'The tool marker contains invalid JSON.'],
  ['Nothing here', 'No tool marker found.'],
  [
    '<orbel-tool>{"name":',
    'Tool marker truncated: the model output hit its token limit before the marker closed. ' +
      'Reduce the content size of the tool call.',
  ],
])('no call: %s', (text, reason) => {
  expect(parseToolMarker(text)).toEqual({ kind: 'invalid', reason })
})

test('a model may say that it needs no tool', () => {
  expect(parseToolMarker(' no_tool ')).toEqual({ kind: 'none' })
})

test('calls that name their tool in the tag are found in order', () => {
  const text = `<orbel-tool name="kb.read">{"path": "a.md"}</orbel-tool>
    Then <ORBEL-TOOL name=' x '>{oops}</orbel-tool>`
  const [first, second] = text.split('\n    Then ')
  expect(findNamedToolMarkers(text)).toEqual([
    { marker: first, name: 'kb.read', arguments: { path: 'a.md' } },
    { marker: second, name: 'x', arguments: {} },
  ])
})

test('a call that the model only thinks of or speaks of is none', () => {
  const call = '<orbel-tool name="file.write">{"path":"a`b"}</orbel-tool>'
  expect(findNamedToolMarkers(`<think>It says ${call}</think>Not \`${call}\``)).toEqual([])
  expect(findNamedToolMarkers(`\`\`\`xml\n${call}\n\`\`\``)).toHaveLength(1)
})

test('a model that repeats the beginning of a call does not hold up the page', () => {
  const before = process.cpuUsage()
  expect(findNamedToolMarkers('<orbel-tool name="a">'.repeat(2000))).toEqual([])
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(1000)
})

test('the model is shown results as blocks', () => {
  const tool = { id: 't1', toolName: 'kb.read', status: 'success' as const }
  expect(writeToolResultBlock(tool, 'OK')).toBe(
    '<orbel-tool-result id="t1" name="kb.read" status="success">\nOK\n</orbel-tool-result>',
  )
  expect(writeToolResultBlock({ ...tool, id: '' }, '')).toMatch(/^<orbel-tool-result name=/)
})
