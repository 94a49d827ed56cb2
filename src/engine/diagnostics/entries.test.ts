import { expect, test } from 'vitest'
import {
  buildProtocolLeakEntries,
  type DiagnosticEntry,
  toJsonlLine,
  utf8ByteLength,
} from './entries'

const KB = 1024
const MB = 1024 * KB
const entry: DiagnosticEntry = { timestamp: 't', event: 'e', sessionId: 's', level: 'info' }
const write = (change: Partial<DiagnosticEntry>): DiagnosticEntry =>
  JSON.parse(toJsonlLine({ ...entry, ...change }))

test('long texts are cut between characters', () => {
  const { content, error, summary } = write({
    content: 'a'.repeat(300 * KB),
    error: `a${'中'.repeat(100 * KB)}`,
    summary: 'b'.repeat(300 * KB),
  })
  expect(content).toBe(`${'a'.repeat(262_132)}\n[TRUNCATED]`)
  expect(error).toBe(`a${'中'.repeat(87_377)}\n[TRUNCATED]`)
  expect(summary).toHaveLength(300 * KB)
})

test('a debug text shrinks until its line fits', () => {
  expect(write({ debugContent: 'a'.repeat(6 * MB) }).debugContent).toHaveLength(4 * MB)
  const escaped = toJsonlLine({ ...entry, debugContent: '\0'.repeat(4 * MB) })
  expect(utf8ByteLength(escaped)).toBeLessThanOrEqual(5 * MB)
  expect(JSON.parse(escaped).debugContent).toMatch(/^\0{524276}\n\[TRUNCATED\]$/)
})

test('markup that a model made up is logged, with the results it copied or invented', () => {
  const reply = {
    sessionId: 's',
    messageId: 'm',
    modelId: 'x',
    content: '<tool_call>a</tool_call>',
    referencedResultIds: ['t1', 't2', ''],
    knownToolExecutionIds: ['t1'],
  }
  const leak = { timestamp: 't', event: 'protocol-leak', sessionId: 's', messageId: 'm' }
  expect(buildProtocolLeakEntries(reply, 't')).toEqual([
    { ...leak, modelId: 'x', level: 'warn', markers: ['tool_call'] },
    {
      ...leak,
      modelId: 'x',
      level: 'warn',
      markers: [
        'orbel-tool-result:replay:t1',
        'orbel-tool-result:fabricated:t2',
        'orbel-tool-result:fabricated:no-id',
      ],
    },
  ])
  expect(buildProtocolLeakEntries({ ...reply, content: '', referencedResultIds: [] })).toEqual([])
})
