import { expect, it } from 'vitest'
import { applyCatalogPatch } from './catalog-changes'
import { readCatalog, readCatalogPatch, readSessionView } from './harness-answers'

it('what is odd in the answer of a computer is passed over, and the rest is shown', () => {
  const good = { id: 'a1', role: 'assistant', content: 'Good', createdAt: '2026-01-01T00:00:00Z' }
  const view = readSessionView({
    session: { id: 's' },
    messages: [
      null,
      { role: 'user' },
      { id: 'x', role: 'tool' },
      { id: 'u1', role: 'user', images: 'none', toolExecutions: [null, { summary: 'Read' }] },
      good,
    ],
    activeTurn: { turnId: 't', pendingAskUser: { id: 'q' }, pendingPermission: { id: 'p' } },
    artifacts: [{ path: 'a.md' }, { path: 7 }, 'b.md'],
  })
  expect(view.messages).toEqual([
    {
      id: 'u1',
      role: 'user',
      content: '',
      createdAt: '',
      toolExecutions: [{ id: 'run-0', toolName: '', status: 'success', summary: 'Read' }],
    },
    good,
  ])
  expect(view.artifacts).toEqual([{ path: 'a.md' }])
  expect(view.session.occupancy).toEqual({ state: 'idle' })
  expect(view.activeTurn).not.toHaveProperty('pendingAskUser')
  expect(view.activeTurn?.pendingPermission).toMatchObject({ operation: '', path: '' })
  expect(readSessionView({ session: { id: 's' } }).messages).toEqual([])
  expect(() => readSessionView({ messages: [] })).toThrow('电脑没有完成')

  const catalog = readCatalog({ sessions: [{ id: 's' }, {}], orbels: null } as never)
  expect(catalog).toEqual({
    sessions: [{ id: 's', occupancy: { state: 'idle' } }],
    orbels: [],
    models: [],
  })
  const patch = readCatalogPatch({
    models: null,
    upsertSessions: [null, { id: 'new' }],
    usedSlots: 1,
  })
  expect(applyCatalogPatch(catalog, patch!)).toMatchObject({
    models: [],
    sessions: [{ id: 's' }, { id: 'new' }],
    usedSlots: 1,
  })
})
