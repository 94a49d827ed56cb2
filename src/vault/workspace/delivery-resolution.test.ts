import { expect, it } from 'vitest'
import type { TurnArtifact } from '@/foundation/records/chat-records'
import { buildDeliveryArtifactIndex, resolveDeliveryUrl } from './delivery-resolution'

const SESSION = '11111111-2222-3333-4444-555555555555'
const refOf = (id: string) => `orbel://private/v1/chat/${SESSION}/artifacts/${id}`
const idOf = (digit: string) => digit.repeat(36)

const file = (digit: string, path: string): TurnArtifact => ({
  id: idOf(digit),
  path: `/workspace/${path}`,
  ref: refOf(idOf(digit)),
  mimeType: 'text/markdown',
  bytes: 1,
  source: 'file',
  createdAt: '2026-01-01T00:00:00.000Z',
  updatedAt: '2026-01-01T00:00:00.000Z',
})

const plan = file('1', 'plan.md')
const deck = file('2', 'deck/_index.md')
const [late, early] = [file('3', 'notes/b.md'), file('4', 'notes/a.md')]
const snapshot = (digit: string, revisionMs: number) => ({
  ref: refOf(idOf(digit)),
  path: `/workspace/.orbel/snapshots/${plan.id}/${revisionMs}/plan.md`,
})
const current = snapshot('a', Date.parse(plan.updatedAt))
const older = snapshot('b', 5)
const index = buildDeliveryArtifactIndex([plan, deck, late, early], [current, older])

it.each([
  ['artifact:plan.md', { status: 'ref', ref: plan.ref, name: 'plan.md', workspaceFile: plan }],
  ['artifact:/deck', { status: 'ref', ref: deck.ref, name: 'deck', artifact: deck }],
  ['artifact:notes', { status: 'folder', path: '/workspace/notes', files: [early, late] }],
  ['artifact:new.md', { status: 'missing', name: 'new.md' }],
  [plan.ref, { status: 'ref', ref: plan.ref, name: 'plan.md', artifact: plan }],
  [refOf(idOf('f')), { status: 'ref', ref: refOf(idOf('f')), name: '' }],
  [current.ref, { name: 'plan.md', artifact: current, workspaceFile: plan }],
  ['https://example.com', { status: 'none' }],
])('%s leads to what it names', (href, resolution) => {
  expect(resolveDeliveryUrl(href, index)).toMatchObject(resolution)
})

it('shows an older revision without calling it the current file', () => {
  expect(resolveDeliveryUrl(older.ref, index)).toEqual({
    status: 'ref',
    ref: older.ref,
    name: 'plan.md',
    artifact: older,
  })
})

it('waits for a file that may still be written', () => {
  expect(resolveDeliveryUrl('artifact:new.md', index, { pending: true }).status).toBe('pending')
})
