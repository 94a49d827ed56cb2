import { expect, test } from 'vitest'
import { readMessages } from './message-reader'

const image = { id: 'i', ref: 'r', mimeType: 'image/png', base64: '', caption: 'A pier' }
const question = {
  id: 'q',
  prompt: 'Where to?',
  options: [{ id: 'o', label: 'Home' }],
  allowMultiple: false,
  allowOther: true,
}
const message = {
  id: 'm',
  role: 'assistant',
  content: 'Hello',
  createdAt: '2026-01-01T00:00:00.000Z',
  ordinal: 4,
  images: [image],
  toolExecutions: [
    {
      id: 't',
      toolName: 'draw',
      status: 'error',
      arguments: '{"size":1}',
      durationMs: 3,
      images: [image],
      structuredPaths: [{ path: 'a.md', isVault: true, contentAfter: 'x' }],
      addedLater: [1],
    },
  ],
  replyToMessageIds: ['a'],
  interactions: [
    {
      id: 'i',
      kind: 'ask',
      status: 'answered',
      deferrable: true,
      turnId: 't',
      createdAt: '',
      questions: [question],
      answers: [{ questionId: 'q', selectedOptionIds: ['o'] }],
    },
  ],
  reactions: [{ emoji: '👍', by: 'user', createdAt: '' }],
  addedLater: { some: 'thing' },
}

const ODD_VALUES = [null, 7, 'odd', true, {}, [], [null], [7], [{}]]

type Json = Record<string | number, unknown>

/** A copy for each field at any depth and each odd value. */
function* spoiltCopies(record: Json): Generator<{ place: string; copy: Json }> {
  for (const name of Object.keys(record)) {
    for (const value of ODD_VALUES) {
      yield { place: `${name} ${JSON.stringify(value)}`, copy: { ...record, [name]: value } }
    }
    const inner = record[name]
    if (typeof inner !== 'object' || inner === null) continue
    for (const { place, copy } of spoiltCopies(inner as Json)) {
      const whole = Array.isArray(inner) ? Object.values(copy) : copy
      yield { place: `${name}.${place}`, copy: { ...record, [name]: whole } }
    }
  }
}

/** The kinds of all values, without those of fields that nobody knows. */
function shapeOf(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(shapeOf)
  if (typeof value !== 'object' || value === null) return typeof value
  const fields = Object.entries(value).filter(([name]) => name !== 'addedLater')
  return Object.fromEntries(fields.map(([name, field]) => [name, shapeOf(field)]))
}

test('a whole message stays as it is, with what nobody knows', () => {
  expect(readMessages([message])).toEqual([message])
})

test('a field that holds anything odd takes neither its message nor another field along', () => {
  for (const { place, copy } of spoiltCopies(message)) {
    const [read] = readMessages([copy]) ?? []
    const name = place.split(/[. ]/, 1)[0] as keyof typeof message
    const { [name]: _, ...others } = message
    expect(read, place).toMatchObject(others)
    // What is left of the field has the shape of what should be there.
    const field = read?.[name as 'id']
    if (name === 'addedLater' || field === undefined) continue
    const [whole, left] = [shapeOf({ f: message[name] }), shapeOf({ f: field })]
    expect(isPartOf(left, whole), `${place}: ${JSON.stringify(field)}`).toBe(true)
  }
})

/** Lists may be shorter, and records lack fields. */
function isPartOf(part: unknown, whole: unknown): boolean {
  if (Array.isArray(part)) {
    return Array.isArray(whole) && part.every((item) => isPartOf(item, whole[0]))
  }
  if (typeof part !== 'object' || part === null) return part === whole
  return Object.entries(part).every(([name, field]) => isPartOf(field, (whole as Json)[name]))
}

test.each([
  ['nothing', { path: 'a.md' }, {}],
  ['what earlier versions made of nothing', { path: 'a.md', contentAfter: '' }, {}],
  [
    'that it is empty now',
    { path: 'a.md', previousContent: 'x', contentAfter: '' },
    { previousContent: 'x', contentAfter: '' },
  ],
])('a changed file of which a server says %s', (_, change, known) => {
  const tool = { id: 't', toolName: 'vault.write', status: 'success', structuredPaths: [change] }
  const [message] = readMessages([{ id: 'm', toolExecutions: [tool] }]) ?? []
  expect(message?.toolExecutions?.[0]?.structuredPaths).toEqual([{ path: 'a.md', ...known }])
})

test('what lacks an id is named after its place', () => {
  const run = { toolName: 'look', status: 'success' }
  const rows = [{ ordinal: 12, toolExecutions: [run, { ...run, id: '', status: 3 }] }, null, {}]
  expect(readMessages(rows)).toEqual([
    {
      id: 'message-12',
      ordinal: 12,
      toolExecutions: [
        { ...run, id: 'tool-0' },
        { ...run, id: 'tool-1' },
      ],
    },
    { id: 'message-1' },
  ])
  expect(readMessages({})).toBeUndefined()
})
